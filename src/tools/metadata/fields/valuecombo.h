// The editable combo box of a metadata field, with the values that were typed into it before. GUI thread.
#pragma once

#include <QComboBox>

class QSettings;
class QStringListModel;

class ValueCombo : public QComboBox {
    Q_OBJECT

public:
    explicit ValueCombo(QWidget *parent = nullptr);

    // Under the keys "%1" and "%1_sort", in the settings' current group.
    void loadValues(QSettings &settings, const QString &key);
    void saveValues(QSettings &settings, const QString &key) const;
    QStringList values() const;
    QStringListModel *valueModel() const { return valueList; }
    bool isSorted() const { return sorted; }
    void setSorted(bool sort);
    void editValueList();

    // At the top of the list, unless it is there. The text of the field stays.
    void remember(const QString &text);
    void addCurrentTextToList();
    // What was typed and not entered yet.
    QStringList pendingValues() const;
    void enterPendingValues();
    void dropPendingValues();

    // Return adds what was typed to the field's list instead of going on to the next field.
    bool returnAddsValues = false;

signals:
    // The user has typed, or chosen from the list.
    void edited();
    void valuesEntered(const QStringList &values);

protected:
    void keyPressEvent(QKeyEvent *event) override;
    void focusOutEvent(QFocusEvent *event) override;
    void wheelEvent(QWheelEvent *event) override;

private:
    void setValues(QStringList values);
    QString settledText() const;
    void settleCompletion();
    void enterValues();

    QStringListModel *valueList;
    QString typed;          // null unless the line may show a completion of it
    bool isPending = false; // typed and not entered yet
    bool sorted = false;
};

// For other boxes on a page that scrolls: the wheel turns the page, and leaves their value alone.
void leaveWheelToPage(QComboBox *box);

// In alphabetical order, ignoring case. Of values that differ only in case the last one stays.
void sortValueList(QStringList &values);
