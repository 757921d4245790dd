// The three operators of the rating filter, as an entry for a menu or a tool bar.
#pragma once

#include <QPointer>
#include <QWidget>
#include <QWidgetAction>

class FilterButtonWidget : public QWidget {
    Q_OBJECT

public:
    using QWidget::QWidget;

    QSize sizeHint() const override;

    int choice = 1; // 0 at most, 1 exactly, 2 at least

protected:
    void mousePressEvent(QMouseEvent *event) override;
    void mouseReleaseEvent(QMouseEvent *event) override;
    void paintEvent(QPaintEvent *event) override;

private:
    QRect cellRect(int index) const;
};

class FilterButtonAction : public QWidgetAction {
    Q_OBJECT

public:
    explicit FilterButtonAction(QObject *parent = nullptr);

    QPointer<FilterButtonWidget> lastWidget;

protected:
    QWidget *createWidget(QWidget *parent) override;
};
