// Hands the viewer's settings to a view host.
#pragma once

class MyBitmapView;
class MyView;
class ViewSettings;

// Levels, filters and the shape of a pixel: what the browser's preview has in common with the viewer.
void applyZoomSettings(MyBitmapView *view, const ViewSettings &settings);

void applyMouseActions(MyBitmapView *view, const ViewSettings &settings);

// While a tool is open the mouse stays the tool's.
void applyViewSettings(MyView *host, const ViewSettings &settings, bool fullScreen, bool toolOpen);

// The part that differs in full screen: background, scroll bars and the mouse pointer.
void applyScreenSettings(MyView *host, const ViewSettings &settings, bool fullScreen);
