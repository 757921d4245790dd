#include "app/convertwindow.h"

#include "core/icons.h"
#include "platform/processend.h"
#include "tools/convert/window/dlgconvert.h"

ConvertWindow::ConvertWindow(QWidget *parent)
    : AbstractWindow(parent)
    , batch(new DlgConvert(this))
{
    setCentralWidget(batch);
    setWindowTitle(batch->windowTitle());
    connect(batch, &DlgConvert::rejected, this, &ConvertWindow::closeView);
}

QIcon ConvertWindow::icon() const
{
    return namedIcon("cmd_batchConvert.png");
}

void ConvertWindow::closeEvent(QCloseEvent *event)
{
    batch->saveSettings();
    event->setAccepted(platform::ProcessEnd::isRequested() || !batch->askCancelRun());
}

#include "moc_convertwindow.cpp"
