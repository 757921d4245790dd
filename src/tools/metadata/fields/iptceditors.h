// The field editors of the IPTC datasets, for the IPTC editor and the batch converter. Construct, init(),
// then load() whenever the bound fields hold other values, and store() to collect. GUI thread.
#pragma once

#include "tools/metadata/fields/fieldeditor.h"

class IptcFields;

class IptcEditBase : public FieldEditor {
    Q_OBJECT

public:
    enum FieldFlag { KeepsValues = 8 };

    // Without fields every text counts as changed.
    void init(const IptcFields *fields, int dataset, QSettings &settings);
    void load();
    // An editor that nobody has touched hands back what it has loaded, also what it can't show.
    void store(IptcFields &target) const;
    virtual QString text() const { return input->values().value(0); }

    // With KeepsValues its menu offers to edit and to sort the remembered values.
    int fieldFlags() const { return flags; }
    void setFieldFlags(int newFlags) { flags = newFlags; }

signals:
    void menuRequested(int id, QPoint pt);

protected:
    IptcEditBase(FieldInput *input, QWidget *parent);

private:
    int dataset = 0;
    const IptcFields *fields = nullptr;
    int flags = 0xffff;
};

class IptcComboBox : public IptcEditBase {
public:
    explicit IptcComboBox(QWidget *parent = nullptr);
    QLineEdit *lineEdit() const { return combo()->lineEdit(); }
};

// The box's text is the list, joined by ";". Texts that it is given are added to the list.
class IptcListBox : public IptcEditBase {
public:
    explicit IptcListBox(QWidget *parent = nullptr);
    QString text() const override { return input->values().join(';'); }
    void setText(const QString &text) override;
    void insertText(const QString &text) override { setText(text); }
};

class IptcMultiEditBox : public IptcEditBase {
public:
    explicit IptcMultiEditBox(QWidget *parent = nullptr);
};
