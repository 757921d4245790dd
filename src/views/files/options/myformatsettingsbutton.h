// The button beside a format chooser that opens the write options of the chosen format.
#pragma once

#include <QToolButton>

class SaveSettings;

class MyFormatSettingsButton : public QToolButton {
    Q_OBJECT

public:
    explicit MyFormatSettingsButton(QWidget *parent = nullptr);

    // The record that the options are edited in; not owned. Without one the button does nothing.
    void setSaveSettings(SaveSettings *settings) { saveSettings = settings; }

public slots:
    void setFormatIndex(int index);
    void onOptions();

private:
    SaveSettings *saveSettings = nullptr;
    bool alwaysEnabled = false;
    int formatIndex = -1;
};

class MyWriteFormatSettingsButton : public MyFormatSettingsButton {
    Q_OBJECT

public:
    explicit MyWriteFormatSettingsButton(QWidget *parent = nullptr)
        : MyFormatSettingsButton(parent)
    {
    }
};
