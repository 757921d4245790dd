#include "views/files/copier/qtotherdialog.h"

#include "ui_qtotherdialog.h"
#include "views/files/filenamevalidator.h"

#include <QStyle>

QtOtherDialog::QtOtherDialog(const QString &source, const QString &destination, const QString &message, QWidget *parent,
    const QString &proposedName)
    : QDialog(parent)
{
    Ui::QtOtherDialog ui;
    ui.setupUi(this);
    ui.iconLabel->setPixmap(style()->standardIcon(QStyle::SP_MessageBoxWarning).pixmap(32));
    ui.sourceLineEdit->setText(source);
    ui.destLineEdit->setText(destination);
    ui.messageLabel->setText(message);
    nameEdit = ui.nameEdit;
    nameEdit->setText(proposedName);
    nameEdit->setValidator(new FilenameValidator(true, QString(), nameEdit));
    for (QWidget *widget : QWidgetList{ ui.nameLabel, ui.nameEdit, ui.renameButton })
        widget->setVisible(!proposedName.isEmpty());
    connect(nameEdit, &QLineEdit::textChanged, ui.renameButton,
        [button = ui.renameButton](const QString &text) { button->setDisabled(text.isEmpty()); });
    connect(ui.renameButton, &QPushButton::clicked, this, [this] { done(Rename); });
    connect(ui.cancelButton, &QPushButton::clicked, this, [this] { done(Cancel); });
    connect(ui.skipButton, &QPushButton::clicked, this, [this] { done(Skip); });
    connect(ui.skipAllButton, &QPushButton::clicked, this, [this] { done(SkipAll); });
    connect(ui.retryButton, &QPushButton::clicked, this, [this] { done(Retry); });
}

QString QtOtherDialog::newName() const
{
    return nameEdit->text();
}

#include "moc_qtotherdialog.cpp"
