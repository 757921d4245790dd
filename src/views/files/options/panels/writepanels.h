// The save options of the formats that have any, one panel each. The host owns the panels and decides
// when they are filled and read. Their window titles name their formats.
#pragma once

#include "widgets/formbinder.h"

#include <QWidget>

class SaveSettings;

class DlgWriteSettingsPanel : public QWidget {
    Q_OBJECT

public:
    void setOptions(const SaveSettings &options);
    // Leaves alone what the panel does not show.
    void getOptions(SaveSettings &options);

    int formatIndex = -1;

signals:
    // For hosts that show a preview.
    void settingsChanged();

private:
    virtual void bind(FormBinder form, SaveSettings &options) = 0;
};

// Null for a format without options.
DlgWriteSettingsPanel *createWritePanel(int formatIndex);
// All of them, in tab order.
QList<DlgWriteSettingsPanel *> createWritePanels();
