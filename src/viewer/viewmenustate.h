// Which of a viewer's commands are enabled and checked, worked out from what the window shows.
#pragma once

class AbstractViewWindow;

void updateViewCommands(AbstractViewWindow *window, bool clipboardHasImage);
