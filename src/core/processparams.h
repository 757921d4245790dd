// Named values in a fixed order: the parameters of one step of a script, or the options of one
// format. Plain values for any thread.
#pragma once

#include <QList>
#include <QVariant>

struct ProcessParam {
    QString name;
    QVariant value;
};

struct ProcessParams {
    void add(const QString &name, const QVariant &value) { params.append({ name, value }); }

    // Of the first parameter with this name; invalid when there is none.
    QVariant value(const QString &name) const
    {
        for (const ProcessParam &param : params) {
            if (param.name == name)
                return param.value;
        }
        return QVariant();
    }

    QList<ProcessParam> params;
};

struct ScriptEntry {
    QString name;
    ProcessParams params;
};
