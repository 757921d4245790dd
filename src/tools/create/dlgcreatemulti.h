// The dialog that writes several pictures as the pages of one file. Serves one command.
#pragma once

#include "image/savesettings.h"

#include <QDialog>

#include <memory>
#include <optional>

class ExportTarget;
class FileListModel;

namespace Ui {
class DlgCreateMulti;
}

class DlgCreateMulti : public QDialog {
    Q_OBJECT

public:
    explicit DlgCreateMulti(QWidget *parent);
    ~DlgCreateMulti() override;

    void runCreateMultiDialog(const QStringList &files);

signals:
    void openBrowserRequested(const QString &file);

private:
    void connectControls();
    void readSettings();
    void writeSettings() const;
    void loadFiles(const QStringList &files);
    int formatIndex() const;
    QString outputPath() const;
    bool mayReplace(const ExportTarget &target, const std::optional<uint> &lost);
    void moveSelected(int step);

    void onAdd();
    void onRemove();
    void onCreate();
    void onSettings();
    void onCheck();
    void onNameTyped(const QString &name);
    void onFormatChanged();
    void onSelectionChanged();
    void onChangeMode();

    std::unique_ptr<Ui::DlgCreateMulti> ui;
    FileListModel *model;
    QString lastFolder;
    SaveSettings saveSettings;
};
