#include "views/filelist/accessiblefilelist.h"

#include "views/filelist/mythumblistview.h"

#include <QAccessibleWidget>
#include <QPointer>

namespace {

class AccessibleFile : public QAccessibleInterface {
public:
    AccessibleFile(QListView *list, const QModelIndex &file)
        : list(list)
        , file(file)
    {
    }

    int row() const { return file.row(); }
    bool isValid() const override { return list && file.isValid() && file.model() == list->model(); }
    QObject *object() const override { return nullptr; }
    QAccessibleInterface *parent() const override { return QAccessible::queryAccessibleInterface(list); }
    QAccessibleInterface *child(int) const override { return nullptr; }
    QAccessibleInterface *childAt(int, int) const override { return nullptr; }
    int childCount() const override { return 0; }
    int indexOfChild(const QAccessibleInterface *) const override { return -1; }
    QAccessible::Role role() const override { return QAccessible::ListItem; }
    QAccessible::State state() const override;
    QRect rect() const override;
    QString text(QAccessible::Text which) const override
    {
        return which == QAccessible::Name ? file.data(Qt::AccessibleTextRole).toString() : QString();
    }
    void setText(QAccessible::Text, const QString &) override {}

private:
    const QPointer<QListView> list;
    const QPersistentModelIndex file;
};

class AccessibleFileList : public QAccessibleWidget {
public:
    explicit AccessibleFileList(QListView *list)
        : QAccessibleWidget(list, QAccessible::List)
    {
    }
    ~AccessibleFileList() override;

    int childCount() const override { return list()->model() ? list()->model()->rowCount(list()->rootIndex()) : 0; }
    QAccessibleInterface *child(int row) const override;
    QAccessibleInterface *childAt(int x, int y) const override;
    int indexOfChild(const QAccessibleInterface *child) const override;

private:
    QListView *list() const { return static_cast<QListView *>(object()); }
    void forgetMissingFiles() const;

    // Made when they are asked for. A reader remembers what it was told of each, so they stay with their files when
    // the list is sorted.
    mutable QHash<QPersistentModelIndex, QAccessible::Id> files;
    mutable int filesToCheck = 1000;
};

} // namespace

QAccessible::State AccessibleFile::state() const
{
    QAccessible::State state;
    if (!isValid())
        return state;
    state.focusable = state.selectable = true;
    state.multiSelectable = state.extSelectable = list->selectionMode() != QAbstractItemView::SingleSelection;
    state.selected = list->selectionModel()->isSelected(file);
    state.focused = list->hasFocus() && list->currentIndex().row() == file.row();
    state.offscreen = !list->viewport()->rect().intersects(list->visualRect(file));
    return state;
}

QRect AccessibleFile::rect() const
{
    const QRect cell = isValid() ? list->visualRect(file) : QRect();
    return cell.isValid() ? QRect(list->viewport()->mapToGlobal(cell.topLeft()), cell.size()) : QRect();
}

AccessibleFileList::~AccessibleFileList()
{
    for (QAccessible::Id id : qAsConst(files))
        QAccessible::deleteAccessibleInterface(id);
}

QAccessibleInterface *AccessibleFileList::child(int row) const
{
    if (row < 0 || row >= childCount())
        return nullptr;
    const QPersistentModelIndex file = list()->model()->index(row, 0, list()->rootIndex());
    QAccessible::Id &id = files[file];
    if (id == 0) {
        id = QAccessible::registerAccessibleInterface(new AccessibleFile(list(), file));
        forgetMissingFiles();
    }
    return QAccessible::accessibleInterface(files.value(file));
}

// Each time that their number has doubled.
void AccessibleFileList::forgetMissingFiles() const
{
    if (files.size() < filesToCheck)
        return;
    for (auto file = files.begin(); file != files.end();) {
        if (file.key().isValid()) {
            ++file;
        } else {
            QAccessible::deleteAccessibleInterface(*file);
            file = files.erase(file);
        }
    }
    filesToCheck = qMax(filesToCheck, 2 * files.size());
}

QAccessibleInterface *AccessibleFileList::childAt(int x, int y) const
{
    return child(list()->indexAt(list()->viewport()->mapFromGlobal(QPoint(x, y))).row());
}

int AccessibleFileList::indexOfChild(const QAccessibleInterface *child) const
{
    const auto *file = dynamic_cast<const AccessibleFile *>(child);
    return file ? file->row() : -1;
}

QAccessibleInterface *createAccessibleFileList(const QString &className, QObject *object)
{
    return className == MyThumbListView::staticMetaObject.className()
        ? new AccessibleFileList(static_cast<MyThumbListView *>(object))
        : nullptr;
}
