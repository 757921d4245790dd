// The program's pop-up menu: a QMenu that stands out from the window under the dark theme.
#pragma once

#include <QMenu>

class ThemedMenu : public QMenu {
    Q_OBJECT

public:
    explicit ThemedMenu(QWidget *parent = nullptr);
    explicit ThemedMenu(const QString &title, QWidget *parent = nullptr);

protected:
    void paintEvent(QPaintEvent *event) override;
};
