#include "settings/interface/filequestions.h"

#include "core/appsettings.h"

#include <QFileDialog>

QString askFileToLoad(QWidget *parent, const QString &title, const QString &suffix)
{
    return QFileDialog::getOpenFileName(parent, title, AppSettings::instance()->userDataFolder(), '*' + suffix);
}

QString askFileToSave(QWidget *parent, const QString &title, const QString &suffix)
{
    const QString path
        = QFileDialog::getSaveFileName(parent, title, AppSettings::instance()->userDataFolder(), '*' + suffix);
    return path.isEmpty() || path.endsWith(suffix) ? path : path + suffix;
}
