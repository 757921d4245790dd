// The editor of tone curves: one for all colours and one for each of red, green and blue, drawn over the
// picture's histogram. GUI thread; owned by the panel around it.
#pragma once

#include "tools/actions/curvetables.h"

#include <QVector>
#include <QWidget>

class CurvesView : public QWidget {
    Q_OBJECT

public:
    explicit CurvesView(QWidget *parent = nullptr);

    // Without `colour` the master curve is edited and used. With it the three curves of the colours are used, and
    // the mouse edits the chosen ones.
    void setChannels(bool colour, bool red, bool green, bool blue);
    // How many curves are in use: 1 or 3.
    int curveCount() const { return isColour() ? 3 : 1; }
    ToneCurve curve(int index) const;
    // An empty curve is ignored.
    void setCurve(int index, const ToneCurve &points);
    // Three tables of 256 bytes: red, green, blue.
    void lookupTables(uchar *tables) const;
    // None, or 256 counts each for luminance, red, green and blue.
    void setHistogram(const QVector<QVector<int>> &counts);

    QSize sizeHint() const override { return QSize(256, 256); }

public slots:
    void reset();

signals:
    void updated();

protected:
    void mousePressEvent(QMouseEvent *event) override;
    void mouseMoveEvent(QMouseEvent *event) override;
    void mouseReleaseEvent(QMouseEvent *event) override;
    void paintEvent(QPaintEvent *event) override;

private:
    enum Curve { Master, Red, Green, Blue, CurveCount };

    bool isColour() const { return editedCurves != QList<int>{ Master }; }
    CurvePoint pointAt(const QPoint &position) const;
    bool pickPoint(int index, const CurvePoint &point, bool remove);
    void addPoint(int index, const CurvePoint &point);
    void select(const CurvePoint &point, int index);
    void drawHistogram(QPainter &painter) const;
    void drawGrid(QPainter &painter) const;
    void drawCurve(QPainter &painter, const ToneCurve &curve, const QColor &color) const;
    void onUpdate();

    std::vector<ToneCurve> curves;
    QList<int> editedCurves = { Master };
    int activeCurve = -1;   // that a drag acts on
    int selectedPoint = -1; // of the active curve
    QVector<QVector<int>> histogram;
};
