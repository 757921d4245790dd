// How the parts of a browser window find each other. The window owns this record and all that it
// points to, and fills it while it is constructed.
#pragma once

class BrowserContextMenus;
class BrowserDocks;
class BrowserLayout;
class BrowserNavigation;
class BrowserPreview;
class BrowserState;
class BrowserStatusBar;
class BrowserWindow;
class CommandState;
class FileCommands;
class ItemCommands;
class MainMenu;
class MyFolderView;
class MyLittleToolBar;
class MyThumbView;
class OpenCommands;
class PreviewInfo;
class SelectionTools;
class ViewCommands;

struct BrowserParts {
    BrowserWindow *window = nullptr;
    MainMenu *menu = nullptr;

    MyThumbView *files = nullptr;
    MyFolderView *folders = nullptr;
    PreviewInfo *info = nullptr;
    MyLittleToolBar *toolBar = nullptr;
    BrowserStatusBar *statusBar = nullptr;

    BrowserDocks *docks = nullptr;
    BrowserLayout *layout = nullptr;
    BrowserNavigation *navigation = nullptr;
    BrowserPreview *preview = nullptr;
    BrowserState *state = nullptr;
    BrowserContextMenus *contextMenus = nullptr;

    CommandState *commandState = nullptr;
    OpenCommands *openCommands = nullptr;
    FileCommands *fileCommands = nullptr;
    ItemCommands *itemCommands = nullptr;
    ViewCommands *viewCommands = nullptr;
    SelectionTools *tools = nullptr;
};
