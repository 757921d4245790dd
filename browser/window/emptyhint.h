// A line of faint text that lies over a pane while that has nothing to show. The pane owns it.
#pragma once

#include <QLabel>

class EmptyHint : public QLabel {
public:
    EmptyHint(const QString &text, QWidget *pane);

    void setPaneEmpty(bool empty);

protected:
    bool eventFilter(QObject *watched, QEvent *event) override;
};
