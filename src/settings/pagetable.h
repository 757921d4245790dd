// What the settings dialog knows of its pages before it builds them. A new page is one row in pagetable.cpp.
#pragma once

#include <QVector>

class DlgSettingsPanel;

struct SettingsPageInfo {
    DlgSettingsPanel *(*create)();
    const char *context;        // of the form, whose translations name the tabs
    QVector<const char *> tabs; // as the form has them
    QVector<int> requests;      // those that the page answers
};

const QVector<SettingsPageInfo> &settingsPages();
