// A handle on a view's selection model that answers which files a command is meant for: the
// selected ones or the tagged ones. A value; it must not outlive the selection model. GUI thread.
#pragma once

#include "items/model/itemselection.h"

#include <QCoreApplication>

class ItemModel;

class SelectionSource {
    Q_DECLARE_TR_FUNCTIONS(ItemSelection)

public:
    // With Selected | Tagged the user is asked when both groups exist and differ. WithoutSidecars leaves out what
    // only accompanies the pictures of the group, WithoutBackups the pictures as they were before a change. Commands
    // that change files, or gather their pictures, take ToChange.
    enum Flag {
        Selected = 0x1,
        Tagged = 0x2,
        WithFolders = 0x10,
        WithCompanions = 0x20,
        WithoutSidecars = 0x40,
        WithoutBackups = 0x80,
        ToChange = WithoutBackups | WithoutSidecars,
    };

    explicit SelectionSource(QItemSelectionModel *selectionModel = nullptr)
        : source(selectionModel)
    {
    }

    // Neither holds "..". Take the persistent one whenever a dialog or a job runs before the list is used: rows shift
    // meanwhile.
    ItemSelection selectionAsk(int flags) const { return select(flags, false); }
    ItemSelection persistentSelection(int flags) const { return select(flags, true); }

    QStringList filePaths(int flags) const;
    QStringList openWithFiles(int flags) const; // archive entries are extracted
    QVector<int> rows(int flags) const;
    QList<ItemData *> items(int flags) const;
    bool hasSelectedFiles(bool withFolders) const;
    bool hasTaggedGroup() const;

    ItemModel *model() const;
    QItemSelectionModel *selectionModel() const { return source; }

private:
    enum Group { NoGroup, SelectedGroup, TaggedGroup };
    Group chooseGroup(int flags) const;
    ItemSelection select(int flags, bool persistent) const;

    QItemSelectionModel *source;
};

Q_DECLARE_METATYPE(SelectionSource)
