// The actions that differ only in names, numbers and the library's function: rows of tables. The
// viewer's filters have a row of their own.
#pragma once

#include "tools/actions/libraryaction.h"

// Has no settings.
class ProcessConvertNoParams : public LibraryAction {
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
    QByteArray commandLine(const ProcessParams &) const override { return row.commandSwitch; }

protected:
    int run(ZOV_BITMAP *image, const ZOV_RECT *region, const ProcessParams &) const override;

private:
    const Row &row;
};

// Has one number.
class ProcessConvertIntValue : public LibraryAction {
public:
    struct Row {
        int category;
        const char *name;
        const char *commandSwitch;
        int (*operation)(ZOV_BITMAP *source, ZOV_BITMAP *target, const ZOV_RECT *region, int value);
        int minimum, maximum;
        const char *icon;
    };

    explicit ProcessConvertIntValue(const Row &row)
        : row(row)
    {
    }

    const char *name() const override { return row.name; }
    const char *iconName() const override { return row.icon; }
    QWidget *createWidget() const override;
    QByteArray commandLine(const ProcessParams &params) const override;

protected:
    int run(ZOV_BITMAP *image, const ZOV_RECT *region, const ProcessParams &params) const override;

private:
    const Row &row;
};

// Has the size of a square window.
class ProcessConvertFilter : public LibraryAction {
public:
    struct Row {
        const char *name;
        const char *commandSwitch;
        int (*operation)(ZOV_BITMAP *source, ZOV_BITMAP *target, const ZOV_RECT *region, int size);
    };

    explicit ProcessConvertFilter(const Row &row)
        : row(row)
    {
    }

    const char *name() const override { return row.name; }
    QWidget *createWidget() const override;
    QByteArray commandLine(const ProcessParams &params) const override;

protected:
    int run(ZOV_BITMAP *image, const ZOV_RECT *region, const ProcessParams &params) const override;

private:
    const Row &row;
};
