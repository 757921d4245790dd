// A label that fills its height with wrapped lines and shortens the last one that fits.
#pragma once

#include <QFrame>

class ElidedLabel : public QFrame {
    Q_OBJECT
    Q_PROPERTY(QString text READ text WRITE setText)
    Q_PROPERTY(bool isElided READ isElided)

public:
    explicit ElidedLabel(QWidget *parent = nullptr);

    QString text() const { return content; }
    // As of the last painting.
    bool isElided() const { return elided; }
    QSize minimumSizeHint() const override;

public slots:
    void setText(const QString &text);

protected:
    void paintEvent(QPaintEvent *event) override;

private:
    bool elided = false;
    QString content;
};
