// Asks for the pixel that a view is to put in its middle, and for the zoom to show it at.
#pragma once

#include <QDialog>

#include <memory>

class MyBitmapView;

namespace Ui {
class DlgGoXY;
}

class DlgGoXY : public QDialog {
    Q_OBJECT

public:
    explicit DlgGoXY(QWidget *parent);
    ~DlgGoXY() override;

    static void execFor(MyBitmapView *view);

    QPoint position() const;

private:
    void onPaste(const QString &text);

    std::unique_ptr<Ui::DlgGoXY> ui;
};
