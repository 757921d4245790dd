#include "views/files/options/myformatsettingsbutton.h"

#include "image/zovfrontend.h"
#include "views/files/options/dlgwritesettings.h"

MyFormatSettingsButton::MyFormatSettingsButton(QWidget *parent)
    : QToolButton(parent)
{
    connect(this, &QToolButton::clicked, this, &MyFormatSettingsButton::onOptions);
}

void MyFormatSettingsButton::setFormatIndex(int index)
{
    formatIndex = index;
    setEnabled(alwaysEnabled || index == -1 || ZOV::hasWriteOptions(index));
}

void MyFormatSettingsButton::onOptions()
{
    if (saveSettings)
        DlgWriteSettings::execForFormat(formatIndex, saveSettings, window());
}

#include "moc_myformatsettingsbutton.cpp"
