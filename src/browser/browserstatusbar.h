// The browser's status bar: what the list says of its files, the preview's zoom, and the progress
// of the thumbnails.
#pragma once

#include <QStatusBar>
#include <QTimer>

class QLabel;
class QProgressBar;

class BrowserStatusBar : public QStatusBar {
    Q_OBJECT

public:
    explicit BrowserStatusBar(QWidget *parent);

    void setTexts(const QStringList &texts);
    // Empty while nothing is previewed.
    void setZoomText(const QString &text);

    void startProgress(int count);
    void advanceProgress() { ++done; }
    void finishProgress();
    bool isInProgress() const { return progressTimer.isActive(); }

private:
    QLabel *addField();
    void onProgressBarUpdate();

    QVector<QLabel *> fields;
    QLabel *zoomField;
    QProgressBar *progressBar;
    QTimer progressTimer;
    int total = 0;
    int done = 0;
};
