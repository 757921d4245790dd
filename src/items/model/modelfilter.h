// One criterion of the filter tree, which owns it. A file list shows the items that at least one
// criterion of every kind accepts.
#pragma once

class ItemData;

class ModelFilter {
public:
    explicit ModelFilter(int kind)
        : kind(kind)
    {
    }
    virtual ~ModelFilter() = default;

    virtual bool accepts(const ItemData *item) const = 0;

    const int kind;
};
