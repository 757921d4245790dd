// The "Thumbnail" page: how thumbnails are made, drawn and labelled. Their appearance is previewed
// on a copy of the record.
#pragma once

#include "settings/dlgsettingspanel.h"
#include "widgets/formbinder.h"

#include <memory>

struct ThumbAppearance;

namespace Ui {
class DlgSettingsThumbnailClass;
}

class DlgSettingsThumbnail : public DlgSettingsPanel {
    Q_OBJECT

public:
    explicit DlgSettingsThumbnail(QWidget *parent = nullptr);
    ~DlgSettingsThumbnail() override;

    QString title() const override;
    void load() override;
    void store() override;
    void reloadThemeColors() override;

private:
    void onWidgetChanged() override;
    void applyAppearance(MyThumbSettings &settings);
    void bindLoadOptions(FormBinder form);
    void bindAppearance(FormBinder form, MyThumbSettings &settings);
    void bindThemeColors(FormBinder form, ThumbAppearance &appearance);
    void addOverlayBoxes();

    std::unique_ptr<Ui::DlgSettingsThumbnailClass> ui;
    FormBinder::ButtonValues overlayBoxes;
};
