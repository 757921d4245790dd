#include "tools/search/window/mychoicelink.h"

#include "widgets/themedmenu.h"

MyChoiceLink::MyChoiceLink(QWidget *parent)
    : QLabel(parent)
{
    setTextFormat(Qt::RichText);
    setTextInteractionFlags(Qt::LinksAccessibleByMouse | Qt::LinksAccessibleByKeyboard);
    connect(this, &QLabel::linkActivated, this, &MyChoiceLink::onLinkActivated);
}

void MyChoiceLink::setChoices(const QStringList &texts)
{
    choices = texts;
    setIndex(current);
}

void MyChoiceLink::setIndex(int newIndex)
{
    if (newIndex < 0 || newIndex >= choices.size())
        return;
    current = newIndex;
    setText("<a href=\"#\">" + choices[current].toHtmlEscaped() + "</a>");
}

void MyChoiceLink::onLinkActivated()
{
    ThemedMenu menu(this);
    for (const QString &choice : qAsConst(choices))
        menu.addAction(choice);
    menu.setActiveAction(menu.actions().value(current));
    const int chosen = menu.actions().indexOf(menu.exec(mapToGlobal(rect().bottomLeft())));
    if (chosen < 0)
        return;
    setIndex(chosen);
    emit indexChanged(chosen);
}

#include "moc_mychoicelink.cpp"
