// The "Interface" page: tabs, bars, menus, keys and mouse. The options of the tab bar are previewed.
#pragma once

#include "settings/dlgsettingspanel.h"
#include "widgets/formbinder.h"

#include <memory>

namespace Ui {
class DlgSettingsInterfaceClass;
}

class DlgSettingsInterface : public DlgSettingsPanel {
    Q_OBJECT

public:
    explicit DlgSettingsInterface(QWidget *parent = nullptr);
    ~DlgSettingsInterface() override;

    QString title() const override;
    int tabForRequest(int request) override;
    void load() override;
    void store() override;

private:
    void bind(FormBinder form);
    void bindInterface(FormBinder form);
    void bindTabs(FormBinder form);
    void bindStatusBars(FormBinder form);
    void bindKeyboard(FormBinder form);
    void bindMouse(FormBinder form);
    void setTabWidthRange();
    void onTabMaxChanged();
    void onTabSettingsChanged();
    void onMultipleView(bool on);

    std::unique_ptr<Ui::DlgSettingsInterfaceClass> ui;
    bool viewerContext = false; // the editors begin with the viewer's lists
};
