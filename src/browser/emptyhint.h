// A line of quiet text that lies over a pane while that has nothing to show. The pane owns it.
#pragma once

#include <QWidget>

class EmptyHint : public QWidget {
public:
    EmptyHint(const QString &text, QWidget *pane);

    void setText(const QString &newText);
    // For a pane that has a colour of its own, whatever the theme.
    void setBackdrop(const QColor &color);
    void setPaneEmpty(bool empty);

protected:
    void paintEvent(QPaintEvent *event) override;
    bool eventFilter(QObject *watched, QEvent *event) override;

private:
    QString text;
    QColor backdrop;
};
