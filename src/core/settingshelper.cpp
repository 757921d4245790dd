/*
 * Moves values between a dialog's widgets and its settings group, and keeps the dialog on the
 * screen. The pairs must be added before restoreDialogState, which sets the geometry and then each
 * widget; saveDialogState reads the same pairs back. Restoring also installs an event filter that
 * places the dialog when it is shown or grows, and makes its content scroll once it can't fit.
 */
#include "core/settingshelper.h"

#include "core/appsettings.h"
#include "core/wheelguard.h"

#include <QFontComboBox>
#include <QMetaProperty>
#include <QRadioButton>
#include <QScreen>
#include <QScrollArea>
#include <QSplitter>
#include <QVBoxLayout>

SettingsHelper::SettingsHelper(const QString &group)
    : store(AppSettings::instance()->openSettings())
{
    // The group is never ended, so every key used through this helper is relative to it.
    store->beginGroup(group);
}

void SettingsHelper::restoreComboItems(QWidget *edit, const QString &key, const QStringList &defaults)
{
    edit->setProperty("history", store->value(key, defaults).toStringList());
}

void SettingsHelper::setComboHistory(const QComboBox *combo, const QString &key, int maximum)
{
    QStringList history;
    // The typed text comes on top of the maximum: with 10, up to 11 texts are stored.
    if (!combo->currentText().isEmpty() && combo->findText(combo->currentText()) < 0)
        history.append(combo->currentText());
    for (int i = 0; i < combo->count() && i != maximum; ++i)
        history.append(combo->itemText(i));
    store->setValue(key, history);
}

QColor SettingsHelper::readColor(const QString &key, const QColor &fallback) const
{
    return store->value(key, fallback).value<QColor>();
}

// Qt's widgets by this list; our own fields name their stored value as their user property.
static const char *valueProperty(const QObject *widget)
{
    static const struct {
        const char *className, *property;
    } classes[] = {
        { "QToolButton", "checked" },
        { "QRadioButton", "checked" },
        { "QCheckBox", "checked" },
        { "QGroupBox", "checked" },
        { "QComboBox", "currentIndex" },
        { "QLineEdit", "text" },
        { "QPlainTextEdit", "plainText" },
        { "QSpinBox", "value" },
        { "QDoubleSpinBox", "value" },
        { "QDateEdit", "date" },
        { "QTimeEdit", "time" },
        { "QTabWidget", "currentIndex" },
    };
    // Derived classes match as well. QFontComboBox would be taken for a QComboBox and stored by
    // its index, so the callers handle it before they ask here.
    for (const auto &entry : classes) {
        if (widget->inherits(entry.className))
            return entry.property;
    }
    const QMetaProperty own = widget->metaObject()->userProperty();
    return own.isValid() ? own.name() : nullptr;
}

static void restoreValue(const SettingsPair &pair, QVariant value)
{
    QObject *widget = pair.widget;
    // One button is checked rather than the other cleared, since Qt doesn't let the checked button
    // of an exclusive group be unchecked by itself.
    if (qobject_cast<QRadioButton *>(widget) && pair.partner) {
        (value.toBool() ? pair.partner : widget)->setProperty("checked", true);
    } else if (auto *fontCombo = qobject_cast<QFontComboBox *>(widget)) {
        // A font family that is not installed leaves the box as it is.
        if (const int item = fontCombo->findText(value.toString()); item >= 0)
            fontCombo->setCurrentIndex(item);
    } else if (auto *splitter = qobject_cast<QSplitter *>(widget)) {
        splitter->restoreState(value.toByteArray());
    } else if (const char *property = valueProperty(widget)) {
        const QVariant::Type type = widget->property(property).type();
        // Settings files may hand back text, so "true" is converted to the property's own type.
        // What can't be converted becomes that type's default, such as 0 or false.
        widget->setProperty(property, value.convert(type) ? value : QVariant(type));
    }
}

// Invalid for a widget of a class that is not stored.
static QVariant currentValue(const SettingsPair &pair)
{
    const QObject *widget = pair.widget;
    if (qobject_cast<const QRadioButton *>(widget) && pair.partner)
        return pair.partner->property("checked");
    if (auto *fontCombo = qobject_cast<const QFontComboBox *>(widget))
        return fontCombo->currentFont().family();
    if (auto *splitter = qobject_cast<const QSplitter *>(widget))
        return splitter->saveState();
    const char *property = valueProperty(widget);
    return property ? widget->property(property) : QVariant();
}

namespace {

// Puts all but its last row, the buttons, into an area that scrolls. Tab brings each control into sight.
void makeScrollable(QWidget *dialog, int widest)
{
    // Goes down through wrappers, layouts that hold nothing but one widget with a layout of its
    // own, to the one with the actual rows. The dialog itself must have a layout.
    QWidget *form = dialog;
    while (form->layout()->count() == 1 && form->layout()->itemAt(0)->widget()
        && form->layout()->itemAt(0)->widget()->layout())
        form = form->layout()->itemAt(0)->widget();
    const QPointer<QWidget> focused = dialog->focusWidget();
    QLayout *rows = form->layout();
    // Taken out before the layout moves, so that the buttons stay in the form. Any layout but a
    // vertical box with several rows scrolls as a whole.
    QLayoutItem *buttons
        = qobject_cast<QVBoxLayout *>(rows) && rows->count() > 1 ? rows->takeAt(rows->count() - 1) : nullptr;
    // Children from the start, so that the controls stay in their window, and in its order of the Tab key.
    auto *area = new QScrollArea(form);
    auto *content = new QWidget(form);
    const QMargins margins = rows->contentsMargins();
    const int spacing = rows->spacing();
    // Qt takes the layout away from the form and moves its widgets along, which leaves the form
    // free for the new column. The margins had to be read before, as they pass to that column.
    content->setLayout(rows);
    rows->setContentsMargins({});
    area->setWidget(content);
    guardFromWheel(content);
    area->setWidgetResizable(true);
    area->setFrameShape(QFrame::NoFrame);
    area->setFocusPolicy(Qt::NoFocus);
    const int scrollBar = area->style()->pixelMetric(QStyle::PM_ScrollBarExtent);
    // Room for the scroll bar is added so that the content needn't scroll sideways, unless the
    // screen is too narrow.
    area->setMinimumWidth(
        qMin(content->minimumSizeHint().width() + scrollBar, widest - margins.left() - margins.right()));

    auto *column = new QVBoxLayout(form);
    column->setContentsMargins(margins);
    column->setSpacing(spacing);
    column->addWidget(area);
    if (buttons && buttons->layout())
        column->addLayout(buttons->layout());
    else if (buttons)
        column->addItem(buttons);
    // A minimum size set earlier would still keep the dialog larger than the screen.
    for (QWidget *sized : { form, dialog })
        sized->setMinimumSize(0, 0);
    // The dialog is already visible here, and Qt doesn't show children that are added to a visible
    // parent by itself.
    area->show();
    content->show();
    dialog->layout()->activate();
    if (focused)
        focused->setFocus();
}

// Over its window. QDialog would forget the frame, and leave the title bar of a tall dialog above a small screen.
// What grows later, as by a preview, stays on the screen with its buttons; what is larger than the screen, as with
// the large font of weak eyes, scrolls.
class DialogPlacer : public QObject {
public:
    using QObject::QObject;

private:
    bool scrolls = false;

    // Answers false in every case, so the dialog still gets its event. Spontaneous events come
    // from the window system, as when the user drags an edge, and are left alone.
    bool eventFilter(QObject *watched, QEvent *event) override
    {
        auto *dialog = static_cast<QWidget *>(watched);
        const QWidget *window = dialog->parentWidget() ? dialog->parentWidget()->window() : nullptr;
        const bool isOverWindow = window && window->isVisible();
        const bool isShown = event->type() == QEvent::Show;
        const bool mayHaveGrown = event->type() == QEvent::Resize && dialog->isVisible();
        if (!(isShown || mayHaveGrown) || event->spontaneous())
            return false;
        // geometry() is without the frame and pos() with it, so the difference is the left border
        // and the title bar. The fixed numbers serve when there is no visible window to measure.
        const QPoint frame = isOverWindow ? window->geometry().topLeft() - window->pos() : QPoint(8, 40);
        const QScreen *screen = isShown && isOverWindow ? window->screen() : dialog->screen();
        // The bottom border is taken to be as wide as the sides. A screen of 1920 x 1040 with a
        // frame of 8 and 40 leaves 1904 x 992.
        const QRect free = screen->availableGeometry().adjusted(frame.x(), frame.y(), -frame.x(), -frame.x());
        const QSize needed = dialog->minimumSizeHint();
        // Done once at most, since the layout can't be wrapped a second time.
        if (!scrolls && dialog->layout() && needed.boundedTo(free.size()) != needed) {
            scrolls = true;
            makeScrollable(dialog, free.width());
            dialog->resize(dialog->size().boundedTo(free.size()));
        }
        if (dialog->windowState() & (Qt::WindowMaximized | Qt::WindowFullScreen))
            return false;
        // The dialog's size may come from a larger screen.
        QRect place(dialog->geometry().topLeft(), dialog->size().boundedTo(free.size()));
        // With no window to centre on, only the size is limited and the position stays.
        if (!isOverWindow) {
            dialog->resize(place.size());
            return false;
        }
        if (isShown)
            place.moveCenter(window->geometry().center());
        // With free.right() at 1911, a right edge at 2000 moves the dialog 89 to the left. Its
        // size stays the same.
        place.moveRight(qMin(place.right(), free.right()));
        place.moveBottom(qMin(place.bottom(), free.bottom()));
        place.moveTopLeft({ qMax(place.x(), free.x()), qMax(place.y(), free.y()) });
        // setGeometry may send another Resize through this filter; the comparison ends that once
        // the place fits.
        if (isShown || place != dialog->geometry())
            dialog->setGeometry(place);
        return false;
    }
};

} // namespace

void restoreDialogSize(QWidget *dialog, const QByteArray &geometry)
{
    dialog->restoreGeometry(geometry);
    // Makes Qt regard the dialog as not yet positioned, so that the restored place is not kept.
    dialog->setAttribute(Qt::WA_Moved, false);
    dialog->installEventFilter(new DialogPlacer(dialog));
}

void restoreDialogState(SettingsHelper &helper, QWidget *window)
{
    helper.window = window;
    if (window)
        restoreDialogSize(window, helper.settings().value("geometry").toByteArray());
    for (SettingsPair &pair : helper.pairs) {
        restoreValue(pair, helper.settings().value(pair.key, pair.defaultValue));
        // If 5000 is suggested and the spin box ends at 4000, 4000 becomes the default. Otherwise
        // saving would take the difference for the user's choice.
        if (pair.isFitted)
            pair.defaultValue = currentValue(pair); // within the widget's range
    }
}

void saveDialogState(SettingsHelper &helper)
{
    if (helper.window)
        helper.settings().setValue("geometry", helper.window->saveGeometry());
    for (const SettingsPair &pair : qAsConst(helper.pairs)) {
        const QVariant value = currentValue(pair);
        if (value.isValid() && !(pair.isFitted && value == pair.defaultValue))
            helper.settings().setValue(pair.key, value);
    }
}
