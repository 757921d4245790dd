// The "View" page: the viewer's settings, many of them previewed on a copy of the record.
#pragma once

#include "settings/dlgsettingspanel.h"
#include "widgets/formbinder.h"

#include <memory>

namespace Ui {
class DlgSettingsViewClass;
}

class DlgSettingsView : public DlgSettingsPanel {
    Q_OBJECT

public:
    explicit DlgSettingsView(QWidget *parent = nullptr);
    ~DlgSettingsView() override;

    QString title() const override;
    int tabForRequest(int request) override;
    void load() override;
    void store() override;
    void reloadThemeColors() override;

private:
    // Rebuilds the whole preview from the form, whichever widget has changed.
    void onWidgetChanged() override;
    void onZoomChanged();
    // The form argument gives the direction; settings is the shared record or a preview copy.
    void bind(FormBinder form, ViewSettings &settings);
    void bindView(FormBinder form, ViewSettings &settings);
    void bindFilter(FormBinder form, ViewSettings &settings);
    void bindMisc(FormBinder form, ViewSettings &settings);
    void bindInfo(FormBinder form, ViewSettings &settings);
    void bindFullscreen(FormBinder form, ViewSettings &settings);

    // The Ui class is just declared here, so the destructor has to be defined where that class is
    // complete, in the .cpp.
    std::unique_ptr<Ui::DlgSettingsViewClass> ui;
};
