// The dialog of the viewer's adjustments: a panel with the controls of one adjustment, previews before and
// after, and presets. It works on an edit in progress, which makes the undo step. Runs once; GUI thread.
#pragma once

#include "tools/adjust/presetdialog.h"

#include <memory>

class DlgProcessPanel;
class LatestProcess;
class MyBitmapView;

namespace Ui {
class DlgProcessClass;
}

class DlgProcess : public PresetDialog {
    Q_OBJECT

public:
    // Takes the panel. The group holds the dialog's settings and presets.
    DlgProcess(QWidget *parent, DlgProcessPanel *panel, const QString &title, const char *settingsGroup,
        bool showApplyUndo = false);
    ~DlgProcess() override;

    bool exec(BitmapViewProcess &edited) override;

    void setPanelFramed(bool framed);
    // The panel grows with the dialog.
    void setPanelExpanding();
    // Before exec().
    void setPresetsVisible(bool visible, bool builtInSelectable);

protected:
    void showPreview() override;
    QByteArray currentValues() const override;
    void onPreset(int index) override;
    void resizeEvent(QResizeEvent *event) override;

private:
    void buildPreviews();
    LatestProcess *wholeImagePreview() const;
    void readSettings();
    void writeSettings();
    void restorePresets(const QVariantMap &stored);
    void onPreviewToggled();
    void onUpdateBitmap();
    void onPanelChanged();
    void onApplyToImageToggled(bool on);
    void onApply();
    void onUndo();

    std::unique_ptr<Ui::DlgProcessClass> ui;
    DlgProcessPanel *const panel;
    const char *const settingsGroup;
    LatestProcess *previewProcess;
    QTimer resizeTimer;
    bool fullResolution = true;
    bool builtInPresetsSelectable = true;
    // The Apply button has recorded the panel's values: neither a preview nor accepting repeats them.
    bool valuesAreApplied = false;
    bool loadingPreset = false;
};
