#include "widgets/commands/commandinfo.h"

// clang-format off

static const MenuItemInfo tabMenu[] = {
    { "cmd_tabsShow" }, { "cmd_tabsBottom" },
    {}
};

static const CommandInfo commands[] = {
    { "cmd_quit", "Quit", "1onQuit()", nullptr, nullptr, Qt::CTRL | Qt::Key_Q },
    { "cmd_about", "About", "1onAbout()", "cmd_about.png", nullptr, Qt::Key_F1 },
    { "cmd_plugins", "PlugIns...", "1onPlugins()" },
    { "cmd_web", "Website...", "1onWeb()" },
    { "cmd_forum", "Forum...", "1onForum()" },
    { "cmd_support", "Technical Support...", "1onSupport()" },
    { "cmd_report", "Report a Bug...", "1onReport()" },
    { "cmd_wiki", "Wiki...", "1onWiki()" },
    { "cmd_donate", "Make a donation...", "1onDonate()" },
    { "cmd_checkUpdate", "Check for update...", "1onCheckUpdate()" },
    { "cmd_settings", "Settings...", "1onSettings()", "cmd_options.png", nullptr, Qt::Key_F12 },
    { "cmd_onTop", "Always on top", "1onTop()", nullptr, nullptr, 0, checkable },
    { "cmd_titleBar", "Titlebar", "1onHideTitleBar()", nullptr, nullptr, 0, checkable },
    { "cmd_tabsShow", "Show", "1onShowTabs()", nullptr, nullptr, 0, checkable },
    { "cmd_tabsBottom", "Bottom", "1onBottomTabs()", nullptr, nullptr, 0, checkable },
    { "cmd_tabM", "Tab", nullptr, nullptr, tabMenu },
    {}
};

const CommandSet globalCommands = { "MenuGlobal", commands };
