#include "settings/interface/mytemplatelineedit.h"

#include "items/templates/templatemenu.h"

MyTemplateLineEdit::MyTemplateLineEdit(QWidget *parent)
    : QWidget(parent)
    , lineEdit(new QLineEdit)
{
    auto button = new QToolButton;
    button->setArrowType(Qt::RightArrow);
    button->setToolTip(tr("Insert"));
    connect(button, &QToolButton::clicked, this, [this, button] {
        showTemplateMenu(
            button->mapToGlobal(button->rect().topRight()), lineEdit, TemplateMenuNoFileIndex | TemplateMenuNoZoom);
    });
    connect(lineEdit, &QLineEdit::textChanged, this, &MyTemplateLineEdit::templateChanged);

    auto row = new QHBoxLayout(this);
    row->setContentsMargins({});
    row->setSpacing(2);
    row->addWidget(lineEdit);
    row->addWidget(button);
}

void MyTemplateLineEdit::setTemplate(const QString &text)
{
    lineEdit->setText(text);
}

#include "moc_mytemplatelineedit.cpp"
