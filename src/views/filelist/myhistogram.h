// Draws the histogram of one image, as a panel or floating over its parent. GUI thread. The image
// is borrowed: its owner calls setPicture(nullptr) before it goes. Nothing is counted while the
// widget is hidden.
#pragma once

#include <QWidget>

struct ZOV_BITMAP;

class MyHistogram : public QWidget {
    Q_OBJECT

public:
    enum Style { Luminance = 0, Rgb = 1, RgbAndLuminance = 2, Red = 3, Green = 4, Blue = 5 };
    enum BackgroundMode { Dark = 0, Light = 1, Transparent = 2 };

    explicit MyHistogram(QWidget *parent = nullptr);

    int histogramStyle() const { return plotStyle; }
    void setBackgroundMode(int mode);
    void setBackgroundColor(const QColor &color);
    void setOpacity(int alpha);
    void setRoundedFrame(bool on);
    void setMargins(int horizontal, int vertical);
    // One pixel for each level, plus the margins.
    QSize naturalSize() const;

    void setMovable(bool on) { movable = on; }
    void setMenuEnabled(bool on) { menuEnabled = on; }
    void setClosable(bool on) { closable = on; }

    QByteArray saveState() const;
    bool restoreState(const QByteArray &state);
    // Moves to where the user left it, measured from the parent's nearest edges.
    void placeInParent();

public slots:
    void setPicture(const ZOV_BITMAP *bitmap);
    void setStyle(int style);

signals:
    void closed();
    void moved();
    void styleChanged(int style);
    void modeChanged(int mode);

protected:
    void paintEvent(QPaintEvent *event) override;
    void contextMenuEvent(QContextMenuEvent *event) override;
    void mousePressEvent(QMouseEvent *event) override;
    void mouseMoveEvent(QMouseEvent *event) override;

private slots:
    void onType(QAction *action);
    void onBackground(QAction *action);

private:
    enum Anchor { FromRight = 1, FromBottom = 2 };

    void buildHistogram();
    bool isColorPicture() const;
    QRect plotRect() const;
    void paintBackground(QPainter &painter) const;
    void paintBars(QPainter &painter, const QRect &plot) const;
    void paintCurves(QPainter &painter, const QRect &plot) const;

    const ZOV_BITMAP *picture = nullptr;
    bool valid = false;
    int tableCount = 0;
    unsigned counts[4][256] = {}; // luminance, red, green, blue
    unsigned maxima[4] = {};
    unsigned overallMaximum = 0;

    int plotStyle = Rgb;
    int mode = Dark;
    QColor background = Qt::black;
    int opacity = 255;
    bool roundedFrame = false;
    int horizontalMargin = 4;
    int verticalMargin = 4;
    int anchors = 0;
    float horizontalOffset = 0; // percent of the parent's size
    float verticalOffset = 0;
    bool movable = true;
    bool menuEnabled = true;
    bool closable = false;
    QPoint pressPosition;
};

class HistogramWidget : public MyHistogram {
    Q_OBJECT

public:
    explicit HistogramWidget(QWidget *parent = nullptr);

    void setImage(const ZOV_BITMAP *bitmap) { setPicture(bitmap); }
    void clear() { setPicture(nullptr); }
};
