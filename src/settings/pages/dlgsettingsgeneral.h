// The "General" page: language, theme, start-up, file operations, colour management and auto correction.
// A theme, and the reset of the prompts, take effect at once and stay when the dialog is cancelled.
#pragma once

#include "settings/dlgsettingspanel.h"
#include "widgets/formbinder.h"

#include <memory>

namespace Ui {
class DlgSettingsGeneralClass;
}

class DlgSettingsGeneral : public DlgSettingsPanel {
    Q_OBJECT

public:
    explicit DlgSettingsGeneral(QWidget *parent = nullptr);
    ~DlgSettingsGeneral() override;

    QString title() const override;
    int tabForRequest(int request) override;
    void load() override;
    void store() override;

private:
    void bind(FormBinder form);
    void bindGeneral(FormBinder form);
    void bindStartup(FormBinder form);
    void bindFileOperations(FormBinder form);
    void bindColorManagement(FormBinder form);
    int chosenTheme() const;
    void onStyle();
    void onChooseStartFolder();

    std::unique_ptr<Ui::DlgSettingsGeneralClass> ui;
    int loadedStyle = 0;
};
