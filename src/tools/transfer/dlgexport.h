// Shows a picture beside what a format and its options make of it, with the size of the file, and writes that file.
// Made for one picture. GUI thread.
#pragma once

#include "tools/transfer/exportjob.h"

#include <QDialog>
#include <QFutureWatcher>
#include <QTimer>

#include <memory>

class DlgWriteSettingsPanel;
class QProgressBar;
class QSettings;

namespace Ui {
class DlgExportClass;
}

class DlgExport : public QDialog {
    Q_OBJECT

public:
    explicit DlgExport(QWidget *parent = nullptr);
    ~DlgExport() override;

    // `knownLosses`, of Loss::Flag, are those of the file that only the load of the
    // picture could tell. `forget` is for an edited picture. True when the user has closed the dialog by one of its
    // buttons.
    bool init(const PictureSource &picture, uint knownLosses = 0, ForgetOldPixels forget = nullptr);
    // The file that was written, if any.
    const QString &exportedFile() const { return targetPath; }

private:
    void addTabs();
    void connectControls();
    void restoreSettings();
    void saveSettings();
    void getOptions(SaveSettings &options) const;
    ExportRecipe recipe() const;
    int currentFormat() const;
    bool showSource(const PictureSource &picture);

    void onTabChanged(int tab);
    void onModeChanged(int index);
    void onUpdate();
    void onRefresh();
    void onTimer();
    void onEncoded();
    bool finishPreview();
    void onTransparency();
    void onSave();
    QString suggestedPath(const QString &extension) const;

    const std::unique_ptr<Ui::DlgExportClass> ui;
    QString fileName;
    uint lossesOfFile = 0;
    ForgetOldPixels forgetOldPixels = nullptr;
    QString targetPath;
    QList<DlgWriteSettingsPanel *> panels; // of the tabs; null for JPEG
    std::shared_ptr<ExportJob> job;        // the latest
    QFutureWatcher<void> encoder;
    bool upToDate = false; // the job is what the controls say
    BitmapPalette editedPalette;
    QTimer previewTimer;
    QTimer progressTimer;
    QProgressBar *progressBar;
};
