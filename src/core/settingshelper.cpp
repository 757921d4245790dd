#include "core/settingshelper.h"

#include "core/appsettings.h"

#include <QFontComboBox>
#include <QMetaProperty>
#include <QRadioButton>
#include <QScreen>
#include <QSplitter>

SettingsHelper::SettingsHelper(const QString &group)
    : store(AppSettings::instance()->openSettings())
{
    store->beginGroup(group);
}

void SettingsHelper::restoreComboItems(QWidget *edit, const QString &key, const QStringList &defaults)
{
    edit->setProperty("history", store->value(key, defaults).toStringList());
}

void SettingsHelper::setComboHistory(const QComboBox *combo, const QString &key, int maximum)
{
    QStringList history;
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
    if (qobject_cast<QRadioButton *>(widget) && pair.partner) {
        (value.toBool() ? pair.partner : widget)->setProperty("checked", true);
    } else if (auto *fontCombo = qobject_cast<QFontComboBox *>(widget)) {
        if (const int item = fontCombo->findText(value.toString()); item >= 0)
            fontCombo->setCurrentIndex(item);
    } else if (auto *splitter = qobject_cast<QSplitter *>(widget)) {
        splitter->restoreState(value.toByteArray());
    } else if (const char *property = valueProperty(widget)) {
        const QVariant::Type type = widget->property(property).type();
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

// Over its window. QDialog would forget the frame, and leave the title bar of a tall dialog above a small screen.
// What grows later, as by a preview, stays on the screen with its buttons.
class DialogPlacer : public QObject {
public:
    using QObject::QObject;

private:
    bool eventFilter(QObject *watched, QEvent *event) override
    {
        auto *dialog = static_cast<QWidget *>(watched);
        const QWidget *window = dialog->parentWidget() ? dialog->parentWidget()->window() : nullptr;
        const bool isShown = event->type() == QEvent::Show;
        const bool mayHaveGrown = event->type() == QEvent::Resize && dialog->isVisible();
        if (!(isShown || mayHaveGrown) || event->spontaneous() || !window || !window->isVisible()
            || dialog->windowState() & (Qt::WindowMaximized | Qt::WindowFullScreen))
            return false;
        const QPoint frame = window->geometry().topLeft() - window->pos();
        const QScreen *screen = isShown ? window->screen() : dialog->screen();
        const QRect free = screen->availableGeometry().adjusted(frame.x(), frame.y(), -frame.x(), -frame.x());
        // Its size may come from a larger screen.
        QRect place(dialog->geometry().topLeft(), dialog->size().boundedTo(free.size()));
        if (isShown)
            place.moveCenter(window->geometry().center());
        place.moveRight(qMin(place.right(), free.right()));
        place.moveBottom(qMin(place.bottom(), free.bottom()));
        place.moveTopLeft({ qMax(place.x(), free.x()), qMax(place.y(), free.y()) });
        if (isShown || place != dialog->geometry())
            dialog->setGeometry(place);
        return false;
    }
};

} // namespace

void restoreDialogSize(QWidget *dialog, const QByteArray &geometry)
{
    dialog->restoreGeometry(geometry);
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
