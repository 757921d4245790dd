// The batch rename: shows the new names of the chosen files while the user builds them. It renames nothing
// itself. GUI thread; serves one command.
#pragma once

#include "items/templates/templatefilecache.h"
#include "tools/rename/renamenames.h"

#include <QDialog>
#include <QFutureWatcher>
#include <QSet>
#include <QTreeWidget>

#include <memory>

class ItemSelection;

namespace Ui {
class DlgRename;
}

struct RenamePlan {
    QList<QPair<int, QString>> rows;       // of the selection's model, with the new names
    QList<QPair<QString, QString>> others; // paths of files that were dropped on the dialog
    QStringList kept;                      // paths of files that can't get their new names
};

class DlgRename : public QDialog {
    Q_OBJECT

public:
    // The selection has persistent indexes, since files may come and go meanwhile. False after Cancel.
    static bool planRename(QWidget *parent, const ItemSelection &selection, RenamePlan *plan);

    ~DlgRename() override;

    void accept() override;

private:
    enum Column { OldName, NewName, Directory };

    DlgRename(QWidget *parent, const ItemSelection &selection);
    void connectControls();
    void readSettings();
    void writeSettings();
    void addFile(const QString &path);
    QList<QTreeWidgetItem *> companionRows() const;
    void askAboutCompanions();
    RenameOptions options() const;
    QList<int> selectedRows() const;
    // The chosen rows, from the front or the back, each to the place that the function names.
    void moveRows(bool fromFront, const std::function<int(int row)> &target);
    void updateFileList();
    void startBuilding();
    void onNamesBuilt();
    bool waitForNames();
    void useTemplateOf(const QTreeWidgetItem *row);
    void onSelectionChanged();
    void onDuplicateOptions();
    void onClearTemplate();

    std::unique_ptr<Ui::DlgRename> ui;
    const ItemSelection &selection;
    DuplicateNameOptions duplicates;

    // The names are built on a worker, which has the cache to itself and may outlive the dialog.
    struct Building {
        TemplateFileCache cache;
        std::atomic<bool> stop{ false };
    };
    const std::shared_ptr<Building> building = std::make_shared<Building>();
    struct BuiltNames {
        QStringList names;
        QSet<int> impossible; // see impossibleRenames()
        QStringList unnamed;  // see buildNewNames()
    };
    static BuiltNames build(
        const QVector<RenameEntry> &entries, const RenameOptions &options, const std::shared_ptr<Building> &building);
    QFutureWatcher<BuiltNames> builder;
    bool outdated = false; // what is being built
    bool namesAreShown = false;
    bool keepUnnamed = false;
    QSet<QString> listedPaths;
};

// The list of the files, on which others can be dropped.
class RenameTreeWidget : public QTreeWidget {
    Q_OBJECT

public:
    using QTreeWidget::QTreeWidget;

signals:
    void filesDropped(const QStringList &paths);

protected:
    QStringList mimeTypes() const override;
    Qt::DropActions supportedDropActions() const override;
    bool dropMimeData(QTreeWidgetItem *parent, int index, const QMimeData *data, Qt::DropAction action) override;
};
