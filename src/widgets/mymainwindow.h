// The base of the main window; style sheets may select it by this name.
#pragma once

#include <QMainWindow>

class MyMainWindow : public QMainWindow {
    Q_OBJECT

public:
    explicit MyMainWindow(QWidget *parent = nullptr, Qt::WindowFlags flags = {});
};
