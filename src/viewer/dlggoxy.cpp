#include "viewer/dlggoxy.h"

#include "ui_dlggoxy.h"
#include "views/picture/mybitmapview.h"

enum ZoomChoice { CurrentZoom, OneToOne, RealSize };

static int coordinate(const QString &text, QChar axis)
{
    const QString number = text.trimmed();
    return (number.endsWith(axis) ? number.chopped(1) : number).toInt();
}

DlgGoXY::DlgGoXY(QWidget *parent)
    : QDialog(parent)
    , ui(std::make_unique<Ui::DlgGoXY>())
{
    ui->setupUi(this);
    connect(ui->leCoord, &QLineEdit::textChanged, this, &DlgGoXY::onPaste);
}

DlgGoXY::~DlgGoXY() = default;

void DlgGoXY::execFor(MyBitmapView *view)
{
    QPointer<DlgGoXY> dialog = new DlgGoXY(view->window());
    if (dialog->exec() == Accepted && dialog) {
        if (dialog->ui->cbZoom->currentIndex() == OneToOne)
            view->zoom100();
        else if (dialog->ui->cbZoom->currentIndex() == RealSize)
            view->realSize();
        view->centerOn(dialog->position().x(), dialog->position().y());
    }
    delete dialog;
}

QPoint DlgGoXY::position() const
{
    return { ui->sbX->value(), ui->sbY->value() };
}

void DlgGoXY::onPaste(const QString &text)
{
    const QStringList parts = text.split(',', Qt::SkipEmptyParts);
    if (!parts.isEmpty())
        ui->sbX->setValue(coordinate(parts[0], 'x'));
    if (parts.size() == 2)
        ui->sbY->setValue(coordinate(parts[1], 'y'));
}

#include "moc_dlggoxy.cpp"
