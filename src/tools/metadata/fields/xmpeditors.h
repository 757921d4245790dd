// The field editors of XMP properties, for the XMP field panel. Construct, init(), then setValue() for each
// file and value() to collect. GUI thread.
#pragma once

#include "tools/metadata/fields/fieldeditor.h"

class XmpEditBase : public FieldEditor {
    Q_OBJECT

public:
    void init(const QString &key, const QString &label, QSettings &settings);
    // Before init(). A required field keeps its mark.
    void setLabelHidden(bool hidden) { labelShown = !hidden; }
    // A text or a list of texts.
    void setValue(const QVariant &value);
    // An editor that nobody has touched hands back what it was given, also what it can't show.
    QVariant value() const;
    // Beside the label of a one-line field, whose text is then several values.
    void setHint(const QString &hint);

signals:
    void menuRequested(QString id, QPoint p);

protected:
    XmpEditBase(FieldInput *input, QWidget *parent);

private:
    QString key;
    bool holdsSeveral = false;
};

class XmpComboBox : public XmpEditBase {
public:
    explicit XmpComboBox(QWidget *parent = nullptr);
};

class XmpListBox : public XmpEditBase {
    Q_OBJECT

public:
    explicit XmpListBox(QWidget *parent = nullptr);
    void appendItem(const QString &str);
};

class XmpMultiEditBox : public XmpEditBase {
public:
    explicit XmpMultiEditBox(QWidget *parent = nullptr);
};
