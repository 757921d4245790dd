/*
 * Lets the user type a folder's path or pick it in a chooser, both in a list's cell and in a
 * dialog that asks for two paths. The chosen folder is put into the line, so listeners to its
 * textChanged learn of it as if it were typed.
 */
#include "settings/catalog/patheditwidget.h"

#include "platform/lastslash.h"

#include "ui_myinputdialog.h"
#include "widgets/diskanswer.h"

#include <QBoxLayout>
#include <QFileDialog>
#include <QPointer>
#include <QToolButton>

PathEditWidget::PathEditWidget(QWidget *parent)
    : QWidget(parent)
    , line(new QLineEdit)
    , button(new QToolButton)
{
    button->setText(QChar(0x2026));
    button->setMaximumWidth(32);
    // Whoever gives this widget the focus, such as a view opening it as an editor, gives it to the
    // line.
    setFocusProxy(line);

    auto *layout = new QHBoxLayout(this);
    layout->setContentsMargins(2, 0, 0, 0);
    layout->setSpacing(0);
    layout->addWidget(line);
    layout->addWidget(button);
    connect(button, &QToolButton::clicked, this, &PathEditWidget::editPath);
}

void PathEditWidget::editPath()
{
    // As the editor of a list's cell, this widget may be closed while the chooser is open.
    const QPointer<QLineEdit> target = line;
    QPointer<QFileDialog> chooser = new QFileDialog(this, tr("Choose a pathname"), answeringPlace(line->text()));
    chooser->setFileMode(QFileDialog::Directory);
    chooser->setOption(QFileDialog::ShowDirsOnly);
    // exec() runs an event loop, so both pointers are tested again before use.
    if (chooser->exec() == QDialog::Accepted && chooser && target)
        target->setText(chooser->selectedFiles().value(0));
    delete chooser;
}

bool execPathInputDialog(QWidget *parent, const QString &title, const QString &firstLabel, QString &firstPath,
    const QString &secondLabel, QString &secondPath)
{
    QPointer<QDialog> dialog = new QDialog(parent);
    Ui::MyInputDialog ui;
    ui.setupUi(dialog);
    dialog->setWindowTitle(title);
    ui.label1->setText(firstLabel);
    ui.lineEdit1->setText(firstPath);
    ui.label2->setText(secondLabel);
    ui.wPath->line->setText(firstPath);

    const bool accepted = dialog->exec() == QDialog::Accepted && dialog;
    // The form's widgets die with the dialog, so they are read before the delete. After Cancel
    // both paths stay untouched.
    if (accepted) {
        firstPath = ui.lineEdit1->text();
        secondPath = platform::withLastSlash(ui.wPath->line->text());
    }
    delete dialog;
    return accepted;
}

#include "moc_patheditwidget.cpp"
