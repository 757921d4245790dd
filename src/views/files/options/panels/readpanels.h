// The load options of the formats that have any, one panel each.
#pragma once

#include "widgets/formbinder.h"

#include <QWidget>

class LoadOptions;

class DlgReadSettingsPanel : public QWidget {
public:
    void setOptions(const LoadOptions &options);
    // Leaves alone what the panel does not show.
    void getOptions(LoadOptions &options);

private:
    virtual void bind(FormBinder form, LoadOptions &options) = 0;
};

// In tab order, titled by their window titles, for the formats that the image library has. The caller owns them.
QList<DlgReadSettingsPanel *> createReadPanels();
