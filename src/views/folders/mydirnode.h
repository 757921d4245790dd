// One folder of a MyDirModel. It owns its children; the model alone uses it.
#pragma once

#include "platform/folderitems.h"

#include <memory>
#include <vector>

struct MyDirNode {
    // The keys from the desktop down.
    QStringList id() const { return item.key.isEmpty() ? QStringList() : parent->id() << item.key; }

    MyDirNode *child(const QString &key) const
    {
        for (const auto &node : children) {
            if (node->item.key == key)
                return node.get();
        }
        return nullptr;
    }

    void renumberChildren(int from)
    {
        for (int i = from; i < int(children.size()); ++i)
            children[i]->row = i;
    }

    platform::FolderItem item;
    MyDirNode *parent = nullptr;
    int row = 0;
    std::vector<std::unique_ptr<MyDirNode>> children;
    QIcon icon;
    int lastReading = 0; // the listings of earlier ones are out of date
    bool reading = false;
    bool fetched = false;
    bool checked = false; // hasSubfolders is known, or being found out
    bool hasSubfolders = true;
};
