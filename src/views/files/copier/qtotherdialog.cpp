#include "views/files/copier/qtotherdialog.h"

#include "ui_qtotherdialog.h"

#include <QStyle>

QtOtherDialog::QtOtherDialog(const QString &source, const QString &destination, const QString &message, QWidget *parent)
    : QDialog(parent)
{
    Ui::QtOtherDialog ui;
    ui.setupUi(this);
    ui.iconLabel->setPixmap(style()->standardIcon(QStyle::SP_MessageBoxWarning).pixmap(32));
    ui.sourceLineEdit->setText(source);
    ui.destLineEdit->setText(destination);
    ui.messageLabel->setText(message);
    connect(ui.cancelButton, &QPushButton::clicked, this, [this] { done(Cancel); });
    connect(ui.skipButton, &QPushButton::clicked, this, [this] { done(Skip); });
    connect(ui.skipAllButton, &QPushButton::clicked, this, [this] { done(SkipAll); });
    connect(ui.retryButton, &QPushButton::clicked, this, [this] { done(Retry); });
}

#include "moc_qtotherdialog.cpp"
