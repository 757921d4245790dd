// The folders that were visited last, as the path box lists them. GUI thread.
// The browser loads the list; the main window saves and destroys it at the end.
#pragma once

#include "core/mysingleton.h"

#include <QStringListModel>

class QSettings;

// The most recent folder is the first row.
class RecentFolderModel : public QStringListModel {
    Q_OBJECT

public:
    using QStringListModel::QStringListModel;

    QVariant data(const QModelIndex &index, int role = Qt::DisplayRole) const override;
    // Adds the folder when it is new.
    void moveToTop(const QString &path);
};

// What to store of a recent list: other instances of the program may have added to the stored one since it was
// loaded. A cleared list stays empty.
QStringList mergedRecentList(
    const QStringList &own, const QStringList &loaded, const QStringList &stored, int maxCount);

class RecentFolder : public QObject, public MySingleton<RecentFolder> {
    Q_OBJECT

public:
    static constexpr int maxCount = 15;

    // A list that was never loaded is not saved.
    void load(QSettings &settings, const QByteArray &key = "Start/History");
    void save(QSettings &settings);
    // Moves the folder to the top and drops what goes beyond maxCount.
    void visit(const QString &path);

    RecentFolderModel *const model = new RecentFolderModel(this);
    QByteArray settingsKey;

public slots:
    void clear();

private:
    QStringList loaded;
};
