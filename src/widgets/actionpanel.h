// A scrollable list of collapsible items. The panel only arranges them: its subclass answers the
// items' requests to be moved or deleted.
#pragma once

#include <QScrollArea>
#include <QVariant>

class QCheckBox;
class QToolButton;
class QVBoxLayout;

class ActionPanel : public QScrollArea {
    Q_OBJECT

public:
    explicit ActionPanel(QWidget *parent = nullptr);

    virtual void addItem(QWidget *item);
    // The items are not deleted, so that they can be added again in another order.
    void removeAllItems();

private:
    QVBoxLayout *items;
};

// A class of its own for the sake of the style sheets.
class ActionPanelHeader : public QFrame {
    Q_OBJECT

public:
    explicit ActionPanelHeader(QWidget *parent = nullptr);
};

class ActionPanelItem : public QWidget {
    Q_OBJECT

public:
    ActionPanelItem(const QString &title, QWidget *content, QWidget *parent = nullptr);

    bool isChecked() const;
    void setChecked(bool checked);
    void setCheckBoxVisible(bool visible);
    void setDeleteButtonVisible(bool visible);
    void setMoveButtonsVisible(bool visible);
    bool isMovable() const { return movable; }
    bool isExpanded() const { return expanded; }
    void setExpanded(bool expand);

    bool collapsible = true;
    bool movable = true;
    QVariant ownerData;

signals:
    void checkBoxChanged(bool checked);
    void deleteRequested(ActionPanelItem *item);
    void upRequested(ActionPanelItem *item);
    void downRequested(ActionPanelItem *item);

protected:
    void childEvent(QChildEvent *event) override;

private:
    QWidget *createHeader(const QString &title);

    bool expanded = true;
    QWidget *content;
    QToolButton *arrowButton = nullptr;
    QCheckBox *checkBox = nullptr;
    QToolButton *deleteButton = nullptr;
    QToolButton *upButton = nullptr;
    QToolButton *downButton = nullptr;
};
