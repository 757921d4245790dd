// Places its items left to right and wraps them into rows, like words. A spacing below 0 is taken
// from the style.
#pragma once

#include <QLayout>

class FlowLayout : public QLayout {
public:
    explicit FlowLayout(int margin = -1, int hSpacing = -1, int vSpacing = -1);
    explicit FlowLayout(QWidget *parent, int margin = -1, int hSpacing = -1, int vSpacing = -1);
    ~FlowLayout() override;

    void insertWidget(int index, QWidget *widget);

    void addItem(QLayoutItem *item) override;
    int count() const override;
    QLayoutItem *itemAt(int index) const override;
    QLayoutItem *takeAt(int index) override;
    Qt::Orientations expandingDirections() const override;
    bool hasHeightForWidth() const override;
    int heightForWidth(int width) const override;
    void setGeometry(const QRect &rect) override;
    QSize minimumSize() const override;
    QSize sizeHint() const override;

private:
    int doLayout(const QRect &rect, bool testOnly) const;
    int smartSpacing(Qt::Orientation orientation, const QWidget *widget) const;

    QList<QLayoutItem *> items;
    int horizontalSpacing;
    int verticalSpacing;
};
