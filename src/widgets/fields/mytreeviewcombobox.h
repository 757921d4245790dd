// Combo boxes whose choice is any index of a tree model, not only a top-level row.
#pragma once

#include <QComboBox>
#include <QPersistentModelIndex>

class ModelBasedComboBox : public QComboBox {
    Q_OBJECT

public:
    explicit ModelBasedComboBox(QWidget *parent = nullptr);

    QModelIndex currentModelIndex() const { return chosen; }
    void setCurrentModelIndex(const QModelIndex &index);
    void showPopup() override;
    void hidePopup() override;

protected:
    void paintEvent(QPaintEvent *event) override;

private:
    QPersistentModelIndex chosen;
    bool isClosing = false;
};

// Drops down a tree whose branches open and close without closing the pop-up.
class MyTreeViewComboBox : public ModelBasedComboBox {
    Q_OBJECT

public:
    explicit MyTreeViewComboBox(QWidget *parent = nullptr);

    // After the model has been set.
    void setTreeView();
    void hidePopup() override;

signals:
    void closed();

protected:
    bool eventFilter(QObject *watched, QEvent *event) override;
    virtual void forwardViewportEvent(QEvent *event);

private:
    void tickByKey(int key);

    bool tickedByHand = false; // since the pop-up was opened
};
