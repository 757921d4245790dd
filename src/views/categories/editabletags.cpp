/*
 * Shows categories as chips with an input line behind them, and turns typing, pasting, completer
 * picks and clicks on a close mark into requests. A known category goes out as categoryRequested
 * to the panel given to setSource, and its chip comes or goes when the panel answers with
 * categoryChanged or categoryUpdated. Typed or pasted words that are no category stay here as
 * chips with id 0, without the panel being asked. A full update from the panel rebuilds the row,
 * so those chips go with it.
 */
#include "views/categories/editabletags.h"

#include "catalog/cdb.h"
#include "core/icons.h"
#include "items/categories/categorycompletermodel.h"
#include "items/categories/categorynode.h"
#include "platform/trace.h"
#include "views/categories/infocategoryview.h"
#include "widgets/flowlayout.h"

#include <QClipboard>
#include <QRegularExpression>
#include <QScrollArea>

static constexpr int closeMarkRoom = 20;

static QStringList splitWords(const QString &text)
{
    // "a, b;;c" gives "a", " b" and "c". The blanks stay and are taken off in addWords.
    return text.split(QRegularExpression("[,;]"), Qt::SkipEmptyParts);
}

TagWidget::TagWidget(const QString &text, int id, int state, QWidget *parent)
    : QWidget(parent)
    , text(text)
    , id(id)
    , state(state)
{
    // Without tracking, move events come only while a button is held, and the close mark would not
    // react to hovering.
    setMouseTracking(true);
}

void TagWidget::setState(int newState)
{
    state = newState;
    update();
}

QSize TagWidget::sizeHint() const
{
    const QFontMetrics metrics = fontMetrics();
    // A text 40 wide and 4 for a blank give 40 + 8 + 10 + 20 = 78, so the close mark has its own
    // room beside the text.
    return metrics.size(Qt::TextSingleLine, text) + QSize(2 * metrics.horizontalAdvance(' ') + 10 + closeMarkRoom, 10);
}

QRect TagWidget::closeMark() const
{
    // In a chip 78 wide this covers x from 57 to 72. Painting, hovering and clicking share this
    // rectangle, so what lights up is what reacts.
    return QRect(width() - 1 - closeMarkRoom, 0, 16, height());
}

void TagWidget::paintEvent(QPaintEvent *)
{
    QPainter painter(this);
    painter.setRenderHint(QPainter::Antialiasing);
    const QRect chip = rect().adjusted(1, 1, -1, -1);
    painter.setPen(Qt::NoPen);
    painter.setBrush(Qt::white);
    painter.drawRoundedRect(chip, 3, 3);

    QFont textFont = font();
    // Italic marks a category that only some of the files carry, red a word that is no category.
    textFont.setItalic(state == Qt::PartiallyChecked);
    painter.setFont(textFont);
    painter.setPen(id == 0 ? Qt::red : Qt::black);
    painter.drawText(chip.adjusted(0, 0, -closeMarkRoom, 0), Qt::AlignCenter, text);
    namedIcon("ToolDelete.png")
        .paint(&painter, closeMark(), Qt::AlignCenter, hovered ? QIcon::Normal : QIcon::Disabled);
}

void TagWidget::mouseMoveEvent(QMouseEvent *event)
{
    hovered = closeMark().contains(event->pos());
    update();
}

void TagWidget::mouseReleaseEvent(QMouseEvent *event)
{
    if (closeMark().contains(event->pos()))
        emit removeClicked();
}

void TagWidget::leaveEvent(QEvent *)
{
    hovered = false;
    update();
}

TagEditLine::TagEditLine(QWidget *parent)
    : MyLineEdit(false, parent)
{
}

void TagEditLine::keyPressEvent(QKeyEvent *event)
{
    if (!event->matches(QKeySequence::Paste))
        return MyLineEdit::keyPressEvent(event);
    const QString pasted = QApplication::clipboard()->text().remove('\r').remove('\n');
    // One word goes in at the cursor and can still be edited. Several, such as "sea;sky", bypass
    // the line and reach addWords.
    if (const QStringList words = splitWords(pasted); words.size() == 1)
        insert(pasted);
    else
        emit wordsPasted(words);
}

EditableTags::EditableTags(QWidget *parent)
    : QFrame(parent)
    , input(new TagEditLine(this))
    , flow(new FlowLayout(this, 2, 3, 3))
{
    input->setFrame(false);
    // A throwaway chip gives the height, so that the line is at least as tall as the chips beside
    // it.
    input->setMinimumSize(100, TagWidget("XXX", 0, Qt::Checked).sizeHint().height());
    QPalette colors;
    colors.setColor(QPalette::Base, palette().color(QPalette::Window));
    input->setPalette(colors);
    input->installEventFilter(this);
    flow->addWidget(input);
    setFocusPolicy(Qt::StrongFocus);
    setFocusProxy(input);

    connect(input, &QLineEdit::textEdited, this, &EditableTags::onTextChanged);
    connect(input, &QLineEdit::editingFinished, this, &EditableTags::onTextEditingFinished);
    connect(input, &TagEditLine::wordsPasted, this, &EditableTags::addWords);
    connect(input->completer(), qOverload<const QModelIndex &>(&QCompleter::activated), this,
        &EditableTags::onTextActivated);
}

void EditableTags::setSource(InfoCategoryView *panel)
{
    source = panel;
    // The panel may bind itself again. Unique connections keep each request and update from being
    // handled twice.
    connect(panel, &InfoCategoryView::categoryUpdated, this, &EditableTags::onCategoryUpdated, Qt::UniqueConnection);
    connect(panel, &InfoCategoryView::categoryChanged, this, &EditableTags::onCategoryChanged, Qt::UniqueConnection);
    connect(this, &EditableTags::categoryRequested, panel, &InfoCategoryView::setCategory, Qt::UniqueConnection);
    connect(panel, &InfoCategoryView::filesCleared, this, &EditableTags::onFilesCleared, Qt::UniqueConnection);
    QHash<int, int> states;
    // The panel may have announced its states before the connections existed, so they are fetched
    // once by hand.
    panel->currentStates(states);
    onCategoryUpdated(states);
}

// Categories of the same name below different parents each get their chip.
TagWidget *EditableTags::findTag(const QString &text, int id) const
{
    for (TagWidget *chip : chips) {
        // Ids decide when both sides have one, otherwise the text does: "Paris" with id 7 matches
        // a chip "Paris" with id 0, but not one with id 9.
        if (id > 0 && chip->id > 0 ? chip->id == id : chip->text == text)
            return chip;
    }
    return nullptr;
}

bool EditableTags::addTag(const QString &text, int id, int state)
{
    if (text.isEmpty() || findTag(text, id))
        return false;
    platform::trace("insert tag <%s> %d \n", qPrintable(text), id);
    auto *chip = new TagWidget(text, id, state, this);
    chips.append(chip);
    // The input line is the last item of the layout. With two chips the count is 3, so the new
    // chip goes to index 2 and the line moves behind it.
    flow->insertWidget(flow->count() - 1, chip);
    connect(chip, &TagWidget::removeClicked, this, [this, chip] {
        if (chip->id > 0)
            emit categoryRequested(chip->id, false);
        else
            removeTag(chip);
    });
    return true;
}

// The chip may be in the middle of its own mouse event.
void EditableTags::removeTag(TagWidget *chip)
{
    // A null chip is never in the list, so callers may pass the result of findTag unchecked.
    if (!chips.removeOne(chip))
        return;
    flow->removeWidget(chip);
    chip->hide();
    chip->deleteLater();
}

void EditableTags::addWords(const QStringList &words)
{
    // The line is emptied first, so that a later editingFinished finds no words to add again.
    // clear() does not emit textEdited, so onTextChanged is not entered.
    input->closePopup();
    input->clear();
    for (const QString &typed : words) {
        const QString word = typed.simplified();
        if (const int id = CDB::instance()->getTagIdByLabel(word); id > 0)
            emit categoryRequested(id, true);
        else
            addTag(word, 0, Qt::Checked);
    }
}

void EditableTags::onTextChanged(const QString &text)
{
    // Typing "sea," turns "sea" into a chip or request at once. addWords clears the line, so the
    // rest is cut off before and put back after. A comma at the very start splits nothing.
    if (const int comma = text.indexOf(','); comma > 0) {
        const QString rest = text.mid(comma + 1);
        addWords({ text.left(comma) });
        input->setText(rest);
    }
    input->completions()->setCategories(input->text(), true);
}

void EditableTags::onTextEditingFinished()
{
    addWords(splitWords(input->text()));
}

void EditableTags::onTextActivated(const QModelIndex &idx)
{
    const CategoryNode *node = CategoryCompleterModel::nodeAt(idx);
    const QString label = CategoryCompleterModel::labelAt(idx);
    input->clear();
    input->closePopup();
    // A row without a node has only a label. The panel then assigns the category of that name or
    // offers to create it.
    if (node)
        emit categoryRequested(node->tagId, true);
    else if (source)
        source->assignTyped(label);
}

void EditableTags::onFilesCleared()
{
    while (!chips.isEmpty())
        removeTag(chips.last());
}

void EditableTags::onCategoryUpdated(const QHash<int, int> &list)
{
    onFilesCleared();
    for (const TagRow &category : CDB::instance()->getTags(list.keys()))
        addTag(category.label, category.tagId, list.value(category.tagId));
}

void EditableTags::onCategoryChanged(int id, bool set)
{
    // No chip has an empty text, so this finds a chip by its id alone.
    TagWidget *chip = findTag({}, id);
    if (!set)
        return removeTag(chip);
    if (chip)
        return chip->setState(Qt::Checked);
    // If "Sea" was typed as a word and is now category 12, findTag hits the chip with id 0 by its
    // text. It must go first, or addTag would refuse the new one as a duplicate.
    for (const TagRow &category : CDB::instance()->getTags({ id })) {
        removeTag(findTag(category.label, id)); // the word that has become this category
        addTag(category.label, id, Qt::Checked);
    }
}

bool EditableTags::eventFilter(QObject *, QEvent *event)
{
    if (event->type() == QEvent::FocusIn && parentWidget()) {
        // In a scroll area the parent is the viewport and the area is one level above. The event
        // itself is passed on, as the line needs it to take the focus.
        if (auto *area = qobject_cast<QScrollArea *>(parentWidget()->parentWidget()))
            area->ensureWidgetVisible(input);
    }
    return false;
}

#include "moc_editabletags.cpp"
