// A tool button that is flat until hovered and never takes the keyboard focus.
#pragma once

#include <QToolButton>

class MyToolButton : public QToolButton {
    Q_OBJECT

public:
    explicit MyToolButton(QWidget *parent = nullptr);
};
