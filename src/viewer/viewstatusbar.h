// Fills a viewer's status bar: the texts about the file, the position of the mouse, the zoom box.
// A part of the window.
#pragma once

#include <QObject>
#include <QVector>

class AbstractViewWindow;
class QLabel;
class QSpinBox;

class ViewStatusBar : public QObject {
    Q_OBJECT

public:
    explicit ViewStatusBar(AbstractViewWindow *window);

    QStringList texts() const;
    void update();

signals:
    void firstPageRequested();

protected:
    bool eventFilter(QObject *watched, QEvent *event) override;

private:
    QLabel *createLabel();
    QWidget *createZoomBox();
    QString fileNameText() const;
    QStringList imageTexts() const;
    void showSelection(int x, int y);
    void showPosition(const QString &text);

    AbstractViewWindow *const window;
    QVector<QLabel *> labels; // made as they are needed
    QLabel *positionLabel = nullptr;
    QSpinBox *zoomSpin = nullptr;
};
