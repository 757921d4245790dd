// The "Catalog" page of the settings dialog, which owns it. What its actions do to the catalog is done at once,
// and stays when the dialog is cancelled. GUI thread.
#pragma once

#include "settings/dlgsettingspanel.h"

#include <QHash>
#include <QMessageBox>

#include <functional>
#include <memory>

class CatalogFolderProcess;
class MyCacheThread;
class QTreeWidgetItem;

namespace Ui {
class DlgSettingsCacheClass;
}

class DlgSettingsCache : public DlgSettingsPanel {
    Q_OBJECT

public:
    explicit DlgSettingsCache(QWidget *parent = nullptr);
    ~DlgSettingsCache() override;

    QString title() const override;
    int tabForRequest(int request) override;
    void load() override;
    void store() override;

private slots:
    void onOptimize();
    void onRebuild();
    void onCheckFolders();
    void onGetSize();
    void onRelocate();
    void onImportLumoraDb();
    void on_pbAddFolder_clicked();
    void on_pbAddFolder2_clicked();
    void on_pbDelFolder_clicked();
    void on_pbDelAllFolder_clicked();
    void on_pbDelete_clicked();
    void on_pbDeleteAll_clicked();
    void on_twCacheList_itemSelectionChanged();
    void on_lwFolderList_itemSelectionChanged();
    void updatedCacheInfo(int index, int count, quint64 bytes);

private:
    enum FolderRole { BytesRole = Qt::UserRole, PositionRole, StoredPathRole };
    class MyCatalogItem;

    void fillCacheList();
    void addRule(const QString &folder, bool included);
    QStringList chosenFolders() const;
    void prepareForThumbnails(CatalogFolderProcess &process) const;
    QMessageBox::StandardButton askAboutRemoval();
    void importClassicRatings(const QString &path);

    // Runs the action while no file list is loading, and has everything read the catalog again afterwards.
    void changeBasePath(const QString &basePath);
    void changeCatalog(const std::function<void()> &action);

    std::unique_ptr<Ui::DlgSettingsCacheClass> ui;
    MyCacheThread *cacheThread = nullptr;
    QHash<int, QTreeWidgetItem *> folderRows; // by position in the catalog's list
};
