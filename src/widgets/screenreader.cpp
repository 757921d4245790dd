#include "widgets/screenreader.h"

#include <QAbstractItemView>
#include <QAccessibleWidget>
#include <QComboBox>

namespace {

// By the toolkit's own, readers say either what a combo box is for or what is chosen there.
class AccessibleComboBox : public QAccessibleWidget {
public:
    explicit AccessibleComboBox(QComboBox *box)
        : QAccessibleWidget(box, QAccessible::ComboBox)
    {
    }

    QString text(QAccessible::Text which) const override
    {
        if (which == QAccessible::Value)
            return box()->currentText();
        if (which != QAccessible::Name)
            return QAccessibleWidget::text(which);
        return box()->isEditable() ? label() : (label() + ' ' + box()->currentText()).trimmed();
    }
    // The label is in the name.
    QVector<QPair<QAccessibleInterface *, QAccessible::Relation>> relations(QAccessible::Relation which) const override
    {
        return QAccessibleWidget::relations(which & ~QAccessible::Relation(QAccessible::Label));
    }

    int childCount() const override { return box()->isEditable() ? 2 : 1; }
    QAccessibleInterface *child(int index) const override
    {
        QWidget *part = index == 0 ? static_cast<QWidget *>(box()->view()) : box()->lineEdit();
        return index < childCount() ? QAccessible::queryAccessibleInterface(part) : nullptr;
    }
    int indexOfChild(const QAccessibleInterface *child) const override
    {
        return child && child->object() == box()->lineEdit() ? 1 : 0;
    }

    QStringList actionNames() const override { return { showMenuAction(), pressAction() }; }
    void doAction(const QString &) override { box()->view()->isVisible() ? box()->hidePopup() : box()->showPopup(); }

private:
    QComboBox *box() const { return static_cast<QComboBox *>(object()); }
    QString label() const
    {
        for (const auto &[label, relation] : QAccessibleWidget::relations(QAccessible::Label)) {
            const QString text = label->object() == box()->parent() ? QString() : label->text(QAccessible::Name);
            if (!text.isEmpty())
                return text;
        }
        return QAccessibleWidget::text(QAccessible::Name);
    }
};

} // namespace

static QAccessibleInterface *createComboBox(const QString &className, QObject *object)
{
    return className == "QComboBox" ? new AccessibleComboBox(static_cast<QComboBox *>(object)) : nullptr;
}

static QAccessible::UpdateHandler nextHandler = nullptr; // the desktop's

static void report(QAccessibleEvent *event);

static void passOn(QAccessibleEvent *event)
{
    QAccessible::installUpdateHandler(nextHandler);
    QAccessible::updateAccessibility(event);
    QAccessible::installUpdateHandler(report);
}

// Readers speak of what gets the focus, not of what has it and changes its name. So to them it becomes another thing,
// with another number than before, which the placeholder sees to.
static void readOutAgain(QWidget *widget)
{
    QWidget placeholder;
    QAccessible::queryAccessibleInterface(&placeholder);
    QAccessible::deleteAccessibleInterface(QAccessible::uniqueId(QAccessible::queryAccessibleInterface(widget)));
    QAccessibleEvent focus(widget, QAccessible::Focus);
    QAccessible::updateAccessibility(&focus);
}

static bool isAboutRows(QAccessible::Event event)
{
    return event == QAccessible::Focus || event == QAccessible::Selection || event == QAccessible::SelectionAdd
        || event == QAccessible::SelectionRemove;
}

// The toolkit takes each new current row for the focus, wherever that is, and names none when a list gets the focus.
static void report(QAccessibleEvent *event)
{
    const auto *view = qobject_cast<QAbstractItemView *>(event->object());
    if (event->type() == QAccessible::TableModelChanged || (view && isAboutRows(event->type()) && !view->hasFocus()))
        return; // the first is for the table alone, which has it by now
    if (view && event->type() == QAccessible::Focus && event->child() < 0 && view->currentIndex().isValid()) {
        const QPoint place = view->viewport()->mapToGlobal(view->visualRect(view->currentIndex()).center());
        if (QAccessibleInterface *row = event->accessibleInterface()->childAt(place.x(), place.y())) {
            QAccessibleEvent current(row, QAccessible::Focus);
            return passOn(&current);
        }
    }
    auto *box = event->type() == QAccessible::ValueChanged ? qobject_cast<QComboBox *>(event->object()) : nullptr;
    if (box && box->hasFocus() && !box->isEditable())
        readOutAgain(box);
    else
        passOn(event);
}

void serveScreenReaders()
{
    QAccessible::installFactory(createComboBox);
    nextHandler = QAccessible::installUpdateHandler(report);
}

void setSpokenName(QWidget *widget, const QString &name)
{
    if (name == widget->accessibleName())
        return;
    widget->setAccessibleName(name);
    if (QAccessible::isActive() && widget->hasFocus())
        readOutAgain(widget);
}
