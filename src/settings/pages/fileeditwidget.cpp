#include "settings/pages/fileeditwidget.h"

#include "widgets/filedialogs.h"

FileEditWidget::FileEditWidget(QWidget *parent)
    : QWidget(parent)
    , lineEdit(new QLineEdit)
{
    auto button = new QToolButton;
    button->setText(QChar(0x2026));
    button->setMaximumWidth(32);
    connect(button, &QToolButton::clicked, this, &FileEditWidget::editPath);

    auto row = new QHBoxLayout(this);
    row->setContentsMargins({});
    row->setSpacing(2);
    row->addWidget(lineEdit);
    row->addWidget(button);
}

void FileEditWidget::editPath()
{
    const QString path = chooseOpenFile(this, caption, lineEdit->text(), filter);
    if (!path.isEmpty())
        lineEdit->setText(path);
}
