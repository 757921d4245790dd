// The actions that differ only in names, numbers and the library's function: rows of tables. Their
// classes are visible because old scripts look for the switch of one class.
#pragma once

#include "tools/actions/processbase.h"

struct ZOV_RECT;

class ProcessConvertNoParams : public ProcessBase {
public:
    struct Row {
        int category;
        const char *name;
        const char *commandSwitch;
        int (*operation)(ZOV_BITMAP *source, ZOV_BITMAP *target, const ZOV_RECT *region);
        const char *icon;
    };

    explicit ProcessConvertNoParams(const Row &row)
        : row(row)
    {
    }

    const char *name() const override { return row.name; }
    const char *iconName() const override { return row.icon; }
    QWidget *createWidget() const override;
    bool apply(const QString &, ZOV_BITMAP *image, const ProcessParams &, const ConvertTarget &) const override;
    bool applyInRect(const QString &, ZOV_BITMAP *image, const QRect &rect, const ProcessParams &,
        const ConvertTarget &) const override;
    QByteArray commandLine(const ProcessParams &) const override { return row.commandSwitch; }

    const Row &row;
};
