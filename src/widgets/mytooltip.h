// A tool tip without a time limit: it stays while the pointer is inside a rectangle of a widget.
// There is one at most, and it deletes itself.
#pragma once

#include <QLabel>
#include <QPointer>

class MyTooltip : public QLabel {
    Q_OBJECT

public:
    // pos is global, rect in the widget's coordinates. An empty text closes the tip.
    static void showText(
        const QPoint &pos, const QString &text, QWidget *widget = nullptr, const QRect &rect = QRect());
    ~MyTooltip() override;

protected:
    bool eventFilter(QObject *watched, QEvent *event) override;
    void paintEvent(QPaintEvent *event) override;
    void resizeEvent(QResizeEvent *event) override;

private:
    explicit MyTooltip(QWidget *parent);

    void setTipText(const QString &text);
    void placeNear(const QPoint &pos);
    void dismiss();

    QPointer<QWidget> owner;
    QRect area;
};
