/*
 * A button that shows a colour as its icon and opens the colour dialog when pressed.
 * setCurrentColor() is the way in for callers and for the dialog alike; it redraws the icon and
 * emits colorChanged(). setUndefined() puts the button in a state without a colour, which lasts
 * until a valid one is set.
 */
#include "widgets/colors/mycolorbutton.h"

#include <QColorDialog>
#include <QStyle>

static QBrush checkerboard()
{
    QPixmap tile(10, 10);
    tile.fill(Qt::white);
    QPainter painter(&tile);
    painter.fillRect(0, 0, 5, 5, Qt::black);
    painter.fillRect(5, 5, 5, 5, Qt::black);
    // The painter must let go of the pixmap before it is handed out as a brush.
    painter.end();
    return tile;
}

MyColorButton::MyColorButton(QWidget *parent)
    : QPushButton(parent)
{
    setFocusPolicy(Qt::StrongFocus);
    setSizePolicy(QSizePolicy::Minimum, QSizePolicy::Fixed);
    setAutoDefault(false);
    // Keeps the button down while the dialog is open.
    setCheckable(true);
    connect(this, &QPushButton::toggled, this, &MyColorButton::onButtonPressed);
}

void MyColorButton::setCurrentColor(const QColor &newColor)
{
    // While undefined, even the stored black counts as new, so that choosing black ends that
    // state.
    if (!newColor.isValid() || (newColor == color && !undefined))
        return;
    undefined = false;
    color = newColor;
    drawSwatch();
    emit colorChanged(color);
}

void MyColorButton::setUndefined(bool on)
{
    undefined = on;
    // The dialog starts from black next time. No signal is sent.
    color = Qt::black;
    drawSwatch();
}

void MyColorButton::onButtonPressed(bool toggled)
{
    // The setChecked(false) at the end comes back through here and must not open the dialog again.
    if (!toggled)
        return;
    QPointer<QColorDialog> dialog = new QColorDialog(this);
    dialog->setOption(QColorDialog::ShowAlphaChannel, alpha);
    dialog->setCurrentColor(color);
    const bool accepted = dialog->exec() == QDialog::Accepted;
    // The button may have been destroyed during exec(), taking its child dialog along, so no
    // member may be touched after this.
    if (!dialog)
        return;
    if (accepted)
        setCurrentColor(dialog->selectedColor());
    delete dialog;
    setChecked(false);
}

void MyColorButton::drawSwatch()
{
    const int side = style()->pixelMetric(QStyle::PM_SmallIconSize, nullptr, this);
    QPixmap swatch(side, side);
    swatch.fill(palette().color(QPalette::Button));
    QPainter painter(&swatch);
    // Shows through where the colour drawn over it is translucent.
    painter.fillRect(swatch.rect().adjusted(1, 1, -1, -1), checkerboard());
    painter.setPen(Qt::gray);
    painter.setBrush(color);
    painter.drawRect(0, 0, side - 1, side - 1);
    // A red cross marks the missing colour and sets it apart from a chosen black.
    if (undefined) {
        painter.setPen(Qt::red);
        painter.drawLine(2, 2, side - 2, side - 2);
        painter.drawLine(side - 2, 2, 2, side - 2);
    }
    painter.end();
    setIcon(swatch);
}

#include "moc_mycolorbutton.cpp"
