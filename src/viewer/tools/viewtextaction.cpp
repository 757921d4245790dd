#include "viewer/tools/viewtextaction.h"

#include "image/pictureload.h"
#include "viewer/tools/textobject.h"
#include "viewer/tools/toolprocesses.h"
#include "views/picture/firstsize.h"
#include "views/picture/mybitmapview.h"
#include "views/picture/myview.h"
#include "widgets/colors/mycolorbutton.h"
#include "widgets/fields/decimalspinbox.h"

#include <QButtonGroup>
#include <QFontComboBox>
#include <QInputDialog>
#include <QKeyEvent>

ViewTextAction::ViewTextAction(MyView *host, BitmapUndoStack *undoStack, QWidget *parent)
    : ViewAction(host, undoStack, parent)
    , textObject(new TextObject(this))
{
    setViewMode(0);
    view->setEnterSignalEnabled(false);
    textObject->text = tr("TYPE YOUR TEXT");

    addButton(tr("Text..."), [this] { onEdit(); });
    addSeparator();
    addFontControls();
    addSeparator();
    addAlignmentButtons();
    addSeparator();
    textColorButton = addColorButton(tr("Text color"), true);
    addSeparator();
    fillCheck = addCheckBox(tr("Fill the box"));
    fillColorButton = addColorButton(tr("Fill color"), true);
    borderCheck = addCheckBox(tr("Draw a border"));
    borderColorButton = addColorButton(tr("Border color"), false);
    addSeparator();
    addButton(tr("Apply"), [this] { onApply(); });
    addButton(tr("Cancel"), [this] { deleteLater(); });
    restoreSettings();

    connect(fontChoice, &QFontComboBox::currentFontChanged, this, &ViewTextAction::onUpdate);
    connect(sizeSpin, qOverload<double>(&QDoubleSpinBox::valueChanged), this, &ViewTextAction::onUpdate);
    for (MyColorButton *button : { textColorButton, fillColorButton, borderColorButton })
        connect(button, &MyColorButton::colorChanged, this, &ViewTextAction::onUpdate);
    for (QCheckBox *check : { fillCheck, borderCheck })
        connect(check, &QCheckBox::toggled, this, &ViewTextAction::onUpdate);
    onUpdate();

    host->installEventFilter(this);
    view->installEventFilter(this);
    // Accents that are typed before their letter come through the input method.
    view->setAttribute(Qt::WA_InputMethodEnabled);
    view->setFocus(Qt::OtherFocusReason);
}

ViewTextAction::~ViewTextAction()
{
    saveDialogState(settings);
    settings.settings().setValue("align", alignments->checkedId());
    view->setEnterSignalEnabled(true);
    view->setAttribute(Qt::WA_InputMethodEnabled, false);
    view->setOverlayObject(nullptr);
}

void ViewTextAction::addFontControls()
{
    addLabel(tr("Font"));
    fontChoice = new QFontComboBox(this);
    fontChoice->setEditable(false);
    fontChoice->setFocusPolicy(Qt::TabFocus);
    fontChoice->setMaximumWidth(200);
    addWidget(fontChoice);
    sizeSpin = new DecimalSpinBox(this);
    sizeSpin->setRange(1, 9999);
    addWidget(sizeSpin);
    addSeparator();
    boldButton = addStyleButton("text_bold.png", tr("Bold"));
    italicButton = addStyleButton("text_italic.png", tr("Italic"));
    underlineButton = addStyleButton("text_underline.png", tr("Underline"));
    strikeButton = addStyleButton("text_strikethrough.png", tr("Strikethrough"));
}

QToolButton *ViewTextAction::addStyleButton(const char *icon, const QString &name)
{
    QToolButton *button = addToolButton(icon, name);
    button->setCheckable(true);
    connect(button, &QToolButton::clicked, this, &ViewTextAction::onUpdate);
    return button;
}

void ViewTextAction::addAlignmentButtons()
{
    alignments = new QButtonGroup(this);
    alignments->addButton(addStyleButton("text_align_left.png", tr("Align left")), 0);
    alignments->addButton(addStyleButton("text_align_center.png", tr("Center")), 1);
    alignments->addButton(addStyleButton("text_align_right.png", tr("Align right")), 2);
}

// A click on these controls leaves the keyboard with the view, so that the user can type on.
MyColorButton *ViewTextAction::addColorButton(const QString &name, bool alpha)
{
    auto *button = new MyColorButton(this);
    button->alpha = alpha;
    button->setToolTip(name);
    button->setFocusPolicy(Qt::TabFocus);
    addWidget(button);
    return button;
}

QCheckBox *ViewTextAction::addCheckBox(const QString &name)
{
    auto *check = new QCheckBox(this);
    check->setToolTip(name);
    check->setFocusPolicy(Qt::TabFocus);
    addWidget(check);
    return check;
}

void ViewTextAction::restoreSettings()
{
    fontChoice->setCurrentFont(QFont(QFontInfo(QFont("Arial")).family()));
    settings.pairs = {
        { fontChoice, "fontName", "Arial" },
        { boldButton, "isBold" },
        { italicButton, "isItalic" },
        { underlineButton, "isUnderline" },
        { strikeButton, "isStrike" },
        { textColorButton, "textColor", QColor(Qt::white) },
        { borderCheck, "useBorder", false },
        { borderColorButton, "borderColor", QColor(Qt::white) },
        { fillCheck, "useFill", true },
        { fillColorButton, "fillColor", QColor(Qt::black) },
    };
    settings.addFittedPair({ sizeSpin, "fontSize", firstSize(20, view->imageSize()) });
    restoreDialogState(settings, nullptr);
    const int align = settings.settings().value("align", 0).toInt();
    alignments->button(align == 0 || align == 2 ? align : 1)->setChecked(true);
}

void ViewTextAction::onUpdate()
{
    static const int alignmentFlags[] = { Qt::AlignLeft, Qt::AlignCenter, Qt::AlignRight };

    fillColorButton->setEnabled(fillCheck->isChecked());
    borderColorButton->setEnabled(borderCheck->isChecked());
    textObject->family = fontChoice->currentFont().family();
    textObject->size = sizeSpin->value();
    textObject->bold = boldButton->isChecked();
    textObject->italic = italicButton->isChecked();
    textObject->underline = underlineButton->isChecked();
    textObject->strikeOut = strikeButton->isChecked();
    textObject->alignment = alignmentFlags[alignments->checkedId()];
    textObject->textColor = textColorButton->currentColor();
    textObject->border = borderCheck->isChecked();
    textObject->borderColor = borderColorButton->currentColor();
    textObject->fill = fillCheck->isChecked();
    textObject->fillColor = fillColorButton->currentColor();
    view->setOverlayObject(textObject);
}

bool ViewTextAction::eventFilter(QObject *, QEvent *event)
{
    if (event->type() == QEvent::InputMethod) {
        insertText(static_cast<const QInputMethodEvent *>(event)->commitString());
        return true;
    }
    if (event->type() != QEvent::ShortcutOverride && event->type() != QEvent::KeyPress)
        return false;
    const auto *key = static_cast<QKeyEvent *>(event);
    if (key->key() == Qt::Key_Escape || (key->modifiers() & Qt::ControlModifier))
        return false;
    // Accepted, it fires no shortcut and comes again as a key press.
    event->accept();
    if (event->type() == QEvent::KeyPress)
        type(key);
    return true;
}

void ViewTextAction::type(const QKeyEvent *key)
{
    const bool newLine = key->key() == Qt::Key_Return || key->key() == Qt::Key_Enter;
    const bool printable = !key->text().isEmpty() && QChar::isPrint(key->text().toUcs4().first());
    if (newLine || printable)
        insertText(newLine ? "\n" : key->text());
    else if (key->key() == Qt::Key_Backspace)
        removeLetter();
}

void ViewTextAction::insertText(const QString &typed)
{
    if (typed.isEmpty())
        return;
    if (std::exchange(firstKey, false))
        textObject->text.clear();
    textObject->text += typed;
    view->update();
}

void ViewTextAction::removeLetter()
{
    QString &text = textObject->text;
    if (std::exchange(firstKey, false))
        text.clear();
    text.chop(!text.isEmpty() && qAsConst(text).back().isLowSurrogate() ? 2 : 1);
    view->update();
}

void ViewTextAction::onEdit()
{
    const QPointer<ViewTextAction> alive = this;
    bool accepted = false;
    const QString text = QInputDialog::getMultiLineText(this, tr("Text"), QString(), textObject->text, &accepted);
    if (!alive)
        return;
    if (accepted) {
        textObject->text = text;
        firstKey = false;
    }
    view->setFocus(Qt::OtherFocusReason);
    view->update();
}

bool ViewTextAction::hasResult() const
{
    return !firstKey && !textObject->text.trimmed().isEmpty();
}

void ViewTextAction::settle()
{
    if (hasResult())
        onApply();
}

void ViewTextAction::onApply()
{
    const Bitmap shown = view->bitmap();
    if (!shown.isNull()) {
        for (QColor *color : { &textObject->textColor, &textObject->borderColor, &textObject->fillColor })
            *color = inProfileOf(*shown.zovBitmap(), *color);
    }
    BitmapProcessObject process(textObject);
    finish(process);
}

#include "moc_viewtextaction.cpp"
