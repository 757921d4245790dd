// One field of metadata on the screen: a label, the input and a menu button. The editors of IPTC datasets
// and of XMP properties are built around it. It knows what the field showed at first, marks in bold what
// differs from that, and corrects typed words. GUI thread.
#pragma once

#include "tools/metadata/fields/autocorrect.h"

#include <QWidget>

#include <functional>

class QLabel;
class QLineEdit;
class QListWidget;
class QPlainTextEdit;
class QToolButton;
class ValueCombo;

class FieldInput : public QWidget {
    Q_OBJECT

public:
    // May be rich text. Without any text the label is hidden.
    void setLabelText(const QString &text);
    void setMenuButtonHidden(bool hidden);
    virtual void setHint(const QString &) {}

    // What the file holds. An input for a single text shows several joined.
    void showLoaded(const QStringList &values, const QString &separator);
    virtual bool takesSeveral() const { return false; }
    virtual QStringList values() const = 0;
    bool isUntouched() const { return values() == loaded; }

    // Before the values are written: the field remembers its text, and a list shows what was still in its line.
    virtual void commit() {}

    // These count as changes by the user.
    virtual void setText(const QString &text) = 0;
    virtual void insertText(const QString &text) = 0;
    virtual void clear() = 0;

    // Null for a text of several lines, which remembers nothing.
    virtual ValueCombo *combo() const { return nullptr; }

signals:
    // After each change by the user; false when the field shows again what was loaded.
    void changed(bool differs);
    void menuRequested(const QPoint &globalPosition);

protected:
    explicit FieldInput(QWidget *parent);
    virtual void showValues(const QStringList &values) = 0;
    void writeSilently(const std::function<void()> &write);

    QLabel *label;
    QToolButton *menuButton;
    AutoCorrect autoCorrect;

private:
    QStringList loaded;
};

// One line with remembered values.
class LineInput : public FieldInput {
public:
    explicit LineInput(QWidget *parent = nullptr);

    QLineEdit *lineEdit() const;
    void setHint(const QString &hint) override;
    QStringList values() const override;
    void setText(const QString &text) override;
    void insertText(const QString &text) override;
    void clear() override { setText(QString()); }
    void commit() override;
    ValueCombo *combo() const override { return line; }

protected:
    void showValues(const QStringList &values) override;

private:
    void checkChange();

    ValueCombo *line;
    QLabel *hintLabel;
};

class TextInput : public FieldInput {
public:
    explicit TextInput(QWidget *parent = nullptr);

    QStringList values() const override;
    void setText(const QString &text) override;
    void insertText(const QString &text) override;
    void clear() override { setText(QString()); }

protected:
    void showValues(const QStringList &values) override;

private:
    void checkChange();

    QPlainTextEdit *edit;
};

// Several values, and a line with remembered ones to type more. What stands in the line without Return belongs to them.
class ListInput : public FieldInput {
public:
    explicit ListInput(QWidget *parent = nullptr);

    bool takesSeveral() const override { return true; }
    QStringList values() const override;
    void addValues(const QStringList &values);
    // These two fill the line only.
    void setText(const QString &text) override;
    void insertText(const QString &text) override;
    void clear() override;
    void commit() override;
    ValueCombo *combo() const override { return line; }

protected:
    void showValues(const QStringList &values) override;

private:
    QStringList listed() const;
    void removeSelected();

    ValueCombo *line;
    QListWidget *list;
};
