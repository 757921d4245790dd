// A one-line label that shortens its text to the width it gets and reports short clicks.
#pragma once

#include <QElapsedTimer>
#include <QFrame>

class QxtLabel : public QFrame {
    Q_OBJECT
    Q_PROPERTY(QString text READ text WRITE setText NOTIFY textChanged)

public:
    explicit QxtLabel(QWidget *parent = nullptr, Qt::WindowFlags flags = {});

    QString text() const { return content; }
    void setAlignment(Qt::Alignment alignment);
    void setElideMode(Qt::TextElideMode mode);
    QSize sizeHint() const override;
    QSize minimumSizeHint() const override;

public slots:
    void setText(const QString &text);

signals:
    void clicked();
    void textChanged(const QString &text);

protected:
    void paintEvent(QPaintEvent *event) override;
    void mousePressEvent(QMouseEvent *event) override;
    void mouseReleaseEvent(QMouseEvent *event) override;

private:
    QElapsedTimer sincePress;
    QString content;
    Qt::Alignment textAlignment = Qt::AlignCenter;
    Qt::TextElideMode elideMode = Qt::ElideMiddle;
};
