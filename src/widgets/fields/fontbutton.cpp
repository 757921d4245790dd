#include "widgets/fields/fontbutton.h"

#include <QFontDialog>

FontButton::FontButton(QWidget *parent)
    : QPushButton(parent)
    , ownFont(font())
{
    setAutoDefault(false);
    setCurrentFont(ownFont);
    connect(this, &QPushButton::clicked, this, &FontButton::onClick);
}

void FontButton::setCurrentFont(const QFont &font)
{
    chosen = font;
    // In the button's own size: a caption font of 72 points would burst the dialog.
    QFont shown = drawInChosenFont ? chosen : ownFont;
    shown.setPointSizeF(QFontInfo(ownFont).pointSizeF());
    setFont(shown);
    setText(chosen.family());
}

void FontButton::setDrawInChosenFont(bool on)
{
    drawInChosenFont = on;
    setCurrentFont(chosen);
}

QSize FontButton::sizeHint() const
{
    return QPushButton::sizeHint() + QSize(4, 0);
}

void FontButton::onClick()
{
    QPointer<QFontDialog> dialog = new QFontDialog(chosen, window());
    if (dialog->exec() == QDialog::Accepted && dialog) {
        setCurrentFont(dialog->selectedFont());
        emit fontChanged(chosen);
    }
    delete dialog;
}

#include "moc_fontbutton.cpp"
