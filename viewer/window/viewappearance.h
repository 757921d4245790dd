// Hands the viewer's settings to a view host.
#pragma once

class MyView;
class ViewSettings;

// What a value of ViewSettings::ratio stands for.
double pixelAspectRatio(int choice);

// While a tool is open the mouse stays the tool's.
void applyViewSettings(MyView *host, const ViewSettings &settings, bool fullScreen, bool toolOpen);

// The part that differs in full screen: background, scroll bars and the mouse pointer.
void applyScreenSettings(MyView *host, const ViewSettings &settings, bool fullScreen);
