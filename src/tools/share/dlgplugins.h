// Lists the add-ons and plug-ins that the server of the settings offers, and installs them one after the other.
// GUI thread.
#pragma once

#include "tools/share/addoncatalogue.h"

#include <QDialog>
#include <QNetworkAccessManager>
#include <QPointer>

#include <memory>

class AddOnInstall;
class CustomTreeWidgetItem;
class QTreeWidget;

namespace Ui {
class DlgPluginsClass;
}

class DlgPlugins : public QDialog {
    Q_OBJECT

public:
    explicit DlgPlugins(QWidget *parent);
    ~DlgPlugins() override;

    void execDialog();

private:
    static QString folderOf(const AddOnEntry &entry);
    void downloadCatalogue();
    void fillTree(QTreeWidget *tree, const QVector<AddOnEntry> &entries);
    void onDownloadRequested(CustomTreeWidgetItem *row);
    void checkDownloads();
    void offerAbort(bool installing);
    void onFinished(CustomTreeWidgetItem *row, bool downloaded, const QString &reason);

    std::unique_ptr<Ui::DlgPluginsClass> ui;
    QNetworkAccessManager network;
    QPushButton *abortButton;
    QVector<CustomTreeWidgetItem *> queue;
    std::unique_ptr<AddOnInstall> install; // the one under way
};
