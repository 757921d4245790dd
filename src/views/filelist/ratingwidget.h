// Six icons, for the ratings 0 to 5, of which a click or a key chooses one.
#pragma once

#include <QWidget>

class RatingWidget : public QWidget {
    Q_OBJECT

public:
    explicit RatingWidget(QWidget *parent = nullptr);

    int rating() const { return value; }
    // With -1, as at first, it shows nothing and takes no input. Emits nothing.
    void setRating(int rating);

    QSize sizeHint() const override;

signals:
    void ratingChanged(int rating);

protected:
    void keyPressEvent(QKeyEvent *event) override;
    void mouseReleaseEvent(QMouseEvent *event) override;
    void mouseMoveEvent(QMouseEvent *event) override;
    void leaveEvent(QEvent *event) override;
    void paintEvent(QPaintEvent *event) override;

private:
    QRect iconRect(int index) const;
    int iconAt(int x) const;
    void choose(int rating);

    int value = -1;
    int hoverIndex = -1;
};
