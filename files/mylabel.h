// A centred one-line label that shortens its text in the middle, as suits a path.
#pragma once

#include <QFrame>

class MyLabel : public QFrame {
    Q_OBJECT

public:
    using QFrame::QFrame;

    QString text() const { return content; }
    void setText(const QString &text);
    QSize sizeHint() const override { return QSize(32, fontMetrics().height()); }
    QSize minimumSizeHint() const override { return QSize(); }

signals:
    void textChanged(const QString &text);

protected:
    void paintEvent(QPaintEvent *event) override;

private:
    QString content;
};
