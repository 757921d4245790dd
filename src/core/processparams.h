// Named values in a fixed order: the parameters of one step of a script, or the options of one
// format. Plain values for any thread.
#pragma once

#include <QColor>
#include <QList>
#include <QVariant>

struct ProcessParam {
    QString name;
    QVariant value;
};

struct ProcessParams {
    void add(const QString &name, const QVariant &value) { params.append({ name, value }); }

    // The value of the first parameter with this name, which is added when there is none.
    QVariant &operator[](const QString &name);

    // The value of the first parameter with this name; invalid when there is none.
    QVariant value(const QString &name) const;
    // The same for a parameter that belongs there: a missing one is reported on the standard output.
    QVariant required(const QString &name) const;
    bool contains(const QString &name) const;

    // Required ones by their kind. Scripts hold all of them as text.
    int integer(const QString &name) const;
    double real(const QString &name) const { return required(name).toDouble(); }
    bool flag(const QString &name) const { return required(name).toBool(); }
    QString text(const QString &name) const { return required(name).toString(); }

    // Answers false and leaves the colour alone when there is no such parameter.
    bool lookupColor(QColor *color, const QString &name) const;
    // A required colour as the image library takes it: red, green, blue, alpha. What is no colour is opaque black.
    void rgbaValue(uchar *rgba, const QString &name) const;

    QList<ProcessParam> params;
    QVariant extra; // stands in for every missing parameter
};

struct ScriptEntry {
    QString name;
    ProcessParams params;
};

// Colours come as such from a panel and as text from a script. Invalid for anything else.
QColor toColor(const QVariant &value);
