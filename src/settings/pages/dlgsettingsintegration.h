// The "Integration" page: the desktop's menus and associations, and where the program keeps its files.
#pragma once

#include "settings/dlgsettingspanel.h"

#include <memory>

namespace Ui {
class DlgSettingsIntegrationClass;
}

class DlgSettingsIntegration : public DlgSettingsPanel {
    Q_OBJECT

public:
    explicit DlgSettingsIntegration(QWidget *parent = nullptr);
    ~DlgSettingsIntegration() override;

    QString title() const override;
    void load() override;
    void store() override;

private:
    void onPathChanged();
    void changePlaces();

    std::unique_ptr<Ui::DlgSettingsIntegrationClass> ui;
};
