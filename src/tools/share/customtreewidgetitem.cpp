#include "tools/share/customtreewidgetitem.h"

#include <QBoxLayout>
#include <QProgressBar>
#include <QPushButton>

CustomTreeWidgetItem::CustomTreeWidgetItem(const AddOnEntry &entry, bool installed)
    : entry(entry)
    , button(new QPushButton(tr("Install")))
    , bar(new QProgressBar)
{
    auto *layout = new QHBoxLayout(this);
    layout->addWidget(button);
    layout->addWidget(bar);
    offerAgain();
    if (installed)
        setInstalled();
    connect(button, &QPushButton::clicked, this, [this] {
        button->hide();
        bar->show();
        emit downloadRequested(this);
    });
}

void CustomTreeWidgetItem::updateProgressBar(qint64 received, qint64 total)
{
    // Packages may be larger than an int counts.
    bar->setMaximum(total > 0 ? 1000 : 0);
    bar->setValue(total > 0 ? int(1000 * received / total) : 0);
}

void CustomTreeWidgetItem::setInstalled()
{
    button->hide();
    bar->show();
    bar->setRange(0, 100);
    bar->setValue(100);
    bar->setFormat(tr("Installed"));
}

void CustomTreeWidgetItem::offerAgain()
{
    button->show();
    bar->hide();
    bar->setRange(0, 0);
}

#include "moc_customtreewidgetitem.cpp"
