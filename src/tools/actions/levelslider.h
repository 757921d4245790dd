// The handles under a histogram: a black point, a white point and between them one for the gamma. The
// signals come from dragging alone, so spin boxes can be joined to the slots as well. GUI thread.
#pragma once

#include <QColor>
#include <QWidget>

class LevelSlider : public QWidget {
    Q_OBJECT

public:
    explicit LevelSlider(QWidget *parent = nullptr);

    int lowLevel() const { return low; }
    int highLevel() const { return high; }
    int middleLevel() const { return middle; }
    double gamma() const { return gammaValue; }

    // Without it only a range is chosen.
    void setMiddleVisible(bool visible);
    void setColor(const QColor &color); // of the channel: white, red, green or blue

signals:
    void lowLevelChanged(int value);
    void highLevelChanged(int value);
    void gammaChanged(double value);

public slots:
    // They take any values, also a low level above the high one.
    void setLowLevel(int value);
    void setHighLevel(int value);
    void setGamma(double value);

protected:
    void mousePressEvent(QMouseEvent *event) override;
    void mouseMoveEvent(QMouseEvent *event) override;
    void mouseReleaseEvent(QMouseEvent *event) override;
    void paintEvent(QPaintEvent *event) override;

private:
    enum Handle { NoHandle = -1, LowHandle, MiddleHandle, HighHandle };

    int trackWidth() const;
    QPainterPath markerPath(int level) const;
    void paintMarker(QPainter *painter, int level, const QColor &fill) const;
    QImage transferRamp(int width) const;
    Handle handleAt(const QPoint &pos) const;
    int levelAt(int x) const;
    void placeMiddle();
    void readGammaFromMiddle();

    int low = 0, high = 255, middle = 127;
    double gammaValue = 1.0;
    bool middleVisible = true;
    Handle dragged = NoHandle;
    QColor color = Qt::white;
};
