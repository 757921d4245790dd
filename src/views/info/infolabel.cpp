/*
 * Styles overlay widgets and sizes a label to its text within the width of its parent.
 * setInfoText() first measures the text without wrapping and wraps it only when it is too wide.
 * The rich text mode and the style should be set before the text, since neither setter measures
 * the label again.
 */
#include "views/info/infolabel.h"

#include <QTextDocument>

static QString styleColor(const QColor &color)
{
    return QString("rgba(%1, %2, %3, %4)").arg(color.red()).arg(color.green()).arg(color.blue()).arg(color.alpha());
}

void setOverlayStyle(QWidget *widget, const QColor &text, const QColor &background, int opacity, const QFont &font)
{
    QColor translucent = background;
    // Percent becomes an alpha value of 0 to 255, rounded down: 50 gives 127.
    translucent.setAlpha(qBound(0, opacity, 100) * 255 / 100);
    QPalette palette = widget->palette();
    palette.setBrush(QPalette::Window, translucent);
    palette.setBrush(QPalette::WindowText, text);
    widget->setStyleSheet(
        QString("border: 0px; background-color:%1; color:%2;").arg(styleColor(translucent), styleColor(text)));
    widget->setPalette(palette);
    widget->setFont(font);
}

InfoLabel::InfoLabel(QWidget *parent)
    : QLabel(parent)
{
    setMargin(1);
    setFrameStyle(QFrame::Box);
    setAlignment(Qt::AlignLeft);
    setIndent(1);
    setAutoFillBackground(true);
    setAttribute(Qt::WA_TransparentForMouseEvents);
    setWordWrap(true);
    setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Expanding);
    setTextFormat(Qt::PlainText);
    resize(0, 0);
    hide();
}

void InfoLabel::setRichText(bool rich, bool fullWidth)
{
    richText = rich;
    takesFullWidth = fullWidth;
    setTextFormat(rich ? Qt::RichText : Qt::PlainText);
}

QSize InfoLabel::naturalSize(const QString &plain) const
{
    if (!richText)
        return fontMetrics().boundingRect(QRect(), Qt::AlignLeft | Qt::AlignTop, plain).size();
    // A document without a set width reports the size of the unwrapped text. It reads text(), so
    // the label must already hold the new text.
    QTextDocument document;
    document.setDefaultFont(font());
    document.setHtml(text());
    return document.size().toSize();
}

void InfoLabel::setInfoText(const QString &info)
{
    if (info.isEmpty()) {
        clear();
        // Only the size is reset; showing and hiding stay with the view.
        resize(0, 0);
        return;
    }
    const QString lines = QString(info).replace("\r\n", "\n");
    // HTML would fold line breaks and runs of spaces, so breaks become tags and the span preserves
    // the spaces.
    setText(richText ? "<span style=\"white-space:pre\">" + QString(lines).replace('\n', "<br>") + "</span>" : lines);
    // The style sheet must be applied before the font and the frame are measured.
    ensurePolished();

    // The left and top insets are doubled to cover both sides: contents that start at 1,1 and a
    // margin of 1 give 4 by 4.
    const QSize frame = QSize(contentsRect().x() + margin(), contentsRect().y() + margin()) * 2;
    const int room = parentWidget()->width() - frame.width();
    QSize size = naturalSize(lines);
    if (size.width() > room && richText) {
        // For rich text the label itself works out the wrapped height, since font metrics would
        // count the tags as text.
        size = QSize(room, heightForWidth(room));
    } else if (size.width() > room) {
        size = fontMetrics()
                   .boundingRect(0, 0, room, 9999, Qt::AlignLeft | Qt::AlignTop | Qt::TextWordWrap, lines)
                   .size();
    }
    if (takesFullWidth)
        size.setWidth(room);
    // A text of 200 by 30 in a frame of 4 by 4 gives a label of 205 by 34.
    resize(size + frame + QSize(1, 0));
}

#include "moc_infolabel.cpp"
