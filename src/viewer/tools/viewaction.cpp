#include "viewer/tools/viewaction.h"

#include "core/icons.h"
#include "views/edit/bitmapviewprocess.h"
#include "views/picture/mybitmapview.h"
#include "views/picture/myview.h"
#include "widgets/flowlayout.h"

ViewAction::ViewAction(MyView *host, BitmapUndoStack *undoStack, QWidget *parent)
    : QWidget(parent)
    , host(host)
    , view(host->bitmapView())
    , undoStack(undoStack)
    , savedFlags(view->interactionFlags())
{
    new FlowLayout(this, 3, 12, 3);
    setSizePolicy(QSizePolicy::Preferred, QSizePolicy::Minimum);
    setAutoFillBackground(true);
}

ViewAction::~ViewAction()
{
    view->disconnect(this); // the tool's own part is gone already
    setViewMode(savedFlags);
    view->setFocus(Qt::OtherFocusReason);
}

void ViewAction::setViewMode(int flags)
{
    const int smoothing = MyBitmapView::SmoothZoomOut | MyBitmapView::SmoothZoomIn;
    if (!(flags & MyBitmapView::SelectionMode) && !view->selectionRect().isEmpty())
        view->clearSelection();
    view->setInteractionFlags((flags & ~smoothing) | (view->interactionFlags() & smoothing));
}

void ViewAction::finish(BitmapProcessBase &process)
{
    BitmapViewProcess(view, undoStack).apply(process);
    deleteLater();
}

void ViewAction::addWidget(QWidget *widget)
{
    if (!group) {
        group = new QWidget(this);
        auto *row = new QHBoxLayout(group);
        row->setContentsMargins(0, 0, 0, 0);
        row->setSpacing(3);
        // As high as a button, so that all groups of a line have the same middle.
        row->addStrut(QPushButton("X").sizeHint().height());
        layout()->addWidget(group);
    }
    group->layout()->addWidget(widget);
}

void ViewAction::addSeparator()
{
    group = nullptr;
}

QToolButton *ViewAction::addToolButton(const QString &icon, const QString &name)
{
    auto *button = new QToolButton(this);
    if (!icon.isEmpty())
        button->setIcon(namedIcon(icon));
    button->setToolTip(name);
    button->setAutoRaise(true);
    button->setFocusPolicy(Qt::NoFocus);
    addWidget(button);
    return button;
}

void ViewAction::addLabel(const QString &text)
{
    addWidget(new QLabel(' ' + text, this));
}

QSpinBox *ViewAction::addSpinBox(int minimum, int maximum, int value)
{
    auto *spin = new QSpinBox(this);
    spin->setRange(minimum, maximum);
    spin->setValue(value);
    addWidget(spin);
    return spin;
}

QPushButton *ViewAction::addButton(const QString &text, const std::function<void()> &onClicked)
{
    auto *button = new QPushButton(text, this);
    connect(button, &QPushButton::clicked, this, onClicked);
    addWidget(button);
    return button;
}

#include "moc_viewaction.cpp"
