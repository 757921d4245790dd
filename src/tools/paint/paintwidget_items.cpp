// New items, and the pictures that are inserted.
#include "tools/paint/paintwidget.h"
#include "ui_paintwidget.h"

#include "tools/paint/paintcallout.h"
#include "tools/paint/paintimage.h"
#include "tools/paint/paintshapes.h"
#include "tools/paint/painttext.h"
#include "views/picture/firstsize.h"
#include "widgets/filedialogs.h"

PaintItem *PaintCallback::createItem() const
{
    return static_cast<PaintWidget *>(parent())->createItem();
}

bool PaintCallback::isNotPencil() const
{
    return static_cast<PaintWidget *>(parent())->currentTool() != PencilTool;
}

PaintItem *newPaintItem(PaintToolKind kind, const QString &imageFile)
{
    switch (kind) {
    case LineTool:
        return new PaintLine;
    case RectangleTool:
        return new PaintRectangle;
    case EllipseTool:
        return new PaintEllipse;
    case TextTool:
        return new PaintText;
    case ImageTool:
        return new PaintImage(imageFile);
    case PencilTool:
        return new PaintPencil;
    case CalloutTool:
        return new PaintCallout;
    default:
        return nullptr;
    }
}

PaintItem *PaintWidget::createItem()
{
    PaintItem *item = newPaintItem(tool, imageFile);
    if (auto *colors = dynamic_cast<PaintColorObject *>(item)) {
        const bool isPencil = tool == PencilTool;
        colors->color = ui->color2->first();
        colors->opacity = toAlpha((isPencil ? ui->sbPOpacity : ui->sbOpacity)->value());
        colors->thickness = (isPencil ? ui->sbPThickness : ui->sbThickness)->value();
    }
    if (auto *line = dynamic_cast<PaintLineModeObject *>(item))
        line->mode = ui->cbLineMode->currentIndex();
    if (auto *filled = dynamic_cast<PaintFillObject *>(item)) {
        filled->fillColor = ui->color2->second();
        filled->fillMode = ui->cbFill->currentIndex();
    }
    if (auto *line = dynamic_cast<PaintLineStyleObject *>(item))
        line->style = ui->cbLineStyle->currentIndex();
    if (auto *callout = qobject_cast<PaintCallout *>(item); callout && ui->listWidget->currentItem())
        callout->loadSvg(ui->listWidget->currentItem()->data(Qt::UserRole).toString());
    if (auto *image = qobject_cast<PaintImage *>(item)) {
        if (image->image.isNull()) {
            delete item;
            return nullptr;
        }
        image->opacity = ui->sbOpacity_2->value();
        image->keepRatio = !ui->cbStretch->isChecked();
        image->setRect(QRect(QPoint(), insertedSize(*image)));
    }
    if (auto *text = qobject_cast<PaintText *>(item)) {
        text->setEffects(textEffects());
        applyFont(*text);
        if (const QString typed = ui->teText->toPlainText(); !typed.isEmpty())
            text->setText(typed);
        text->setColor(ui->color2->first());
        ui->teText->setFocus();
    }
    return item;
}

void PaintWidget::applyFont(PaintText &text) const
{
    text.setFont({ ui->cbFont->currentFont().family(), int(ui->sbFontSize->value()), ui->tbBold->isChecked(),
        ui->tbItalic->isChecked(), ui->tbUnderline->isChecked(), ui->tbStrike->isChecked() });
    text.setOpacity(toAlpha(ui->sbTextOpacity->value()));
    text.setAlignment(ui->tbAlign1->isChecked() ? Qt::AlignLeft
            : ui->tbAlign3->isChecked()         ? Qt::AlignRight
                                                : Qt::AlignHCenter);
}

PaintTextEffects PaintWidget::textEffects() const
{
    PaintTextEffects effects;
    effects.useBackColor = ui->cbBack->isChecked();
    effects.backColor = ui->cpBackColor->currentColor();
    effects.useOutline = ui->cbOutline->isChecked();
    effects.useShadow = ui->cbShadow->isChecked();
    effects.outlineSize = ui->sbOutlineSize->value();
    effects.outlineColor = ui->cpOutlineColor->currentColor();
    effects.shadowColor = ui->cpShadowColor->currentColor();
    effects.shadowBlur = ui->sbShadowBlur->value();
    effects.shadowOffsetX = ui->sbShadowOffsetX->value();
    effects.shadowOffsetY = ui->sbShadowOffsetY->value();
    return effects;
}

// ---- Inserted pictures ----

void PaintWidget::onAddImage()
{
    const QPointer<PaintWidget> alive = this;
    const QString chosen = openImageFilter(this, imageFile.isEmpty() ? pictureFile : imageFile);
    if (!alive)
        return;
    imageFile = chosen;
    ui->tbAddImage->setChecked(false);
    if (chosen.isEmpty())
        return;
    const PaintToolKind before = std::exchange(tool, ImageTool);
    if (auto *image = static_cast<PaintImage *>(createItem()))
        placeNewImage(image);
    else
        tool = before;
}

// A picture that would cover much of the painted one becomes a small one.
QSize PaintWidget::insertedSize(const PaintImage &image) const
{
    const qreal ratio = devicePixelRatioF();
    int width = int(image.image.width() / ratio), height = int(image.image.height() / ratio);
    const QSize room = view->imageSize();
    const int side = firstSize(200, room / ratio);
    if (width && height && (room.width() / 2 < width || room.height() / 2 < height)) {
        const QSize small = QSize(width, height).scaled(side, side, Qt::KeepAspectRatio);
        width = small.width();
        height = small.height();
    }
    return QSize(qMax(width, 1), qMax(height, 1));
}

void PaintWidget::placeNewImage(PaintImage *image)
{
    const QPoint center = view->visibleItemRect().center();
    const QSize size = insertedSize(*image);
    image->setRect(QRect(center - QPoint(size.width() / 2, size.height() / 2), size));
    tool = ImageTool;
    view->addItem(image);
}

void PaintWidget::moveSelectedImage(PaintImage &image, int position)
{
    const int roomX = int(view->imageSize().width() / devicePixelRatioF());
    const int roomY = int(view->imageSize().height() / devicePixelRatioF());
    const QSize size = image.boundingRect().size();
    const int right = roomX - size.width(), bottom = roomY - size.height();
    const QPoint center(roomX / 2 - size.width() / 2, roomY / 2 - size.height() / 2);
    const QPoint corners[] = { { 0, 0 }, { right, 0 }, center, { 0, bottom }, { right, bottom } };
    if (uint(position) < std::size(corners))
        image.setRect(QRect(corners[position] + QPoint(ui->sbMarginX->value(), ui->sbMarginY->value()), size));
}
