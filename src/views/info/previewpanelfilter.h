// The colour label and five stars that fade in over the preview while the pointer moves on it. It only holds the
// values; the preview panel writes them. GUI thread; a child of the widget that it watches.
#pragma once

#include <QTimer>
#include <QWidget>

class QPropertyAnimation;

class PreviewPanelFilter : public QWidget {
    Q_OBJECT

public:
    enum Change { RatingChanged = 0x1, LabelChanged = 0x2 };

    explicit PreviewPanelFilter(QWidget *viewport);

    void setActive(bool on);
    // A rating of -1 stands for no file.
    void setValues(int newRating, int newLabel);
    int rating() const { return stars; }
    int colorLabel() const { return label; }
    int takeChanges() { return std::exchange(changes, 0); }

signals:
    void edited();

protected:
    bool eventFilter(QObject *watched, QEvent *event) override;
    void paintEvent(QPaintEvent *event) override;
    void mouseMoveEvent(QMouseEvent *event) override;
    void mousePressEvent(QMouseEvent *event) override;
    void mouseReleaseEvent(QMouseEvent *event) override;
    void leaveEvent(QEvent *event) override;

private slots:
    void onTimer();

private:
    bool isUsable() const { return active && stars >= 0; }
    void place();
    void fadeIn();
    void showLabelMenu(const QPoint &globalPosition);
    void change(int &value, int newValue, Change what);

    QTimer fadeTimer;
    QPropertyAnimation *animation = nullptr;
    int stars = -1;
    int hoveredStar = -1;
    int label = -1;
    int changes = 0;
    bool active = true;
    bool pressedOnLabel = false;
};
