// Actions that are one call of the image library, on the whole picture or in a rectangle of it.
#pragma once

#include "tools/actions/processbase.h"

#include <QCoreApplication>

struct ZOV_RECT;

class LibraryAction : public ProcessBase {
public:
    bool apply(const QString &, ZOV_BITMAP *image, const ProcessParams &params, const ConvertTarget &) const final;
    bool applyInRect(const QString &, ZOV_BITMAP *image, const QRect &rect, const ProcessParams &params,
        const ConvertTarget &) const final;

protected:
    // Answers the library's status. An operation without regions changes the whole picture.
    virtual int run(ZOV_BITMAP *image, const ZOV_RECT *region, const ProcessParams &params) const = 0;
};

// An action with an option panel of its own and without a predicted size: one row of its family's table.
class TableAction : public LibraryAction {
public:
    struct Row {
        int category;
        const char *name;
        const char *icon;
        QWidget *(*createWidget)();
        int (*run)(ZOV_BITMAP *image, const ZOV_RECT *region, const ProcessParams &params);
        QString (*commandLine)(const ProcessParams &params);
        bool showsTheSame = false;
    };

    explicit TableAction(const Row &row)
        : row(row)
    {
    }

    const char *name() const override { return row.name; }
    const char *iconName() const override { return row.icon; }
    QWidget *createWidget() const override { return row.createWidget(); }
    bool showsTheSame() const override { return row.showsTheSame; }
    QByteArray commandLine(const ProcessParams &params) const override;

protected:
    int run(ZOV_BITMAP *image, const ZOV_RECT *region, const ProcessParams &params) const override;

private:
    const Row &row;
};

// The names of actions and the labels of their shared panels have one context.
inline QString convertText(const char *text)
{
    return QCoreApplication::translate("Convert", text);
}

template <class Panel>
QWidget *newPanel()
{
    return new Panel;
}
