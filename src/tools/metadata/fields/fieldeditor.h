// What the editors of IPTC datasets and of XMP properties have in common. GUI thread.
#pragma once

#include "tools/metadata/fields/fieldinput.h"
#include "tools/metadata/fields/valuecombo.h"

#include <QVariant>

class FieldEditor : public QWidget {
    Q_OBJECT

public:
    // The remembered values; null for a text of several lines.
    ValueCombo *combo() const { return input->combo(); }
    void saveSettings(QSettings &settings) const;

    QString fieldName() const { return name; }
    bool isRequired() const { return required; }
    QString labelText() const;
    void setMenuButtonHidden(bool hidden) { input->setMenuButtonHidden(hidden); }

    virtual void setText(const QString &text) { input->setText(text); }
    virtual void insertText(const QString &text) { input->insertText(text); }
    void clear() { input->clear(); }
    void commit() { input->commit(); }
    bool isEmpty() const { return input->values().join(QString()).isEmpty(); }

signals:
    // After each change by the user; false when the field holds again what was loaded.
    void hasChanged(bool v);

protected:
    FieldEditor(FieldInput *input, QWidget *parent);
    void initField(const QString &key, const QString &fieldName, QSettings &settings);
    void showEvent(QShowEvent *event) override;

    FieldInput *const input;
    bool labelShown = true;
    QVariant loadedValue;

private:
    QString settingsKey;
    QString name;
    bool required = false; // marked so by the user, in the settings file
};

// Commits all of them, and names the required ones that are empty in a message.
bool requiredFieldsAreFilled(QWidget *parent, const QList<FieldEditor *> &fields);
