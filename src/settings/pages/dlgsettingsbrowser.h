// The "Browser" page: preview, tooltips, tool bar, tags and rotation.
#pragma once

#include "settings/dlgsettingspanel.h"
#include "widgets/formbinder.h"

#include <memory>

namespace Ui {
class DlgSettingsBrowserClass;
}

class DlgSettingsBrowser : public DlgSettingsPanel {
    Q_OBJECT

public:
    explicit DlgSettingsBrowser(QWidget *parent = nullptr);
    ~DlgSettingsBrowser() override;

    QString title() const override;
    int tabForRequest(int request) override;
    void load() override;
    void store() override;
    void reloadThemeColors() override;

private:
    void bind(FormBinder form);

    std::unique_ptr<Ui::DlgSettingsBrowserClass> ui;
};
