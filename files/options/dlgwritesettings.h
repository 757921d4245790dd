// The modal dialog with the write options of one format, or of all formats for the index -1.
#pragma once

#include <QDialog>

class SaveSettings;

class DlgWriteSettings : public QDialog {
public:
    // True when the user confirmed; only then is the record changed.
    static bool execForFormat(int formatIndex, SaveSettings *settings, QWidget *parent);
};
