// The dialog that writes several pictures as the pages of one file. Serves one command.
#pragma once

#include "image/savesettings.h"

#include <QDialog>

#include <memory>
#include <optional>

class ExportTarget;
class FileListModel;
struct PageEntry;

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
    bool loadEntries(QList<PageEntry> *entries, int *reducedFiles = nullptr);
    void loadFiles(const QStringList &files);
    void showEntries(const QList<PageEntry> &entries);
    int formatIndex() const;
    QString outputPath() const;
    bool mayReplace(const ExportTarget &target, const std::optional<uint> &lost);
    void moveSelected(int step);

    void onAdd();
    void onRemove();
    void onCreate();
    void onSettings();
    void onAllPages(bool on);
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
