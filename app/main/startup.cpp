/*
 * Decides from arguments, environment and stored settings how the program starts: whether Qt
 * scales for high DPI and whether the setup wizard is needed.
 */
#include "app/main/startup.h"

#include "app/product.h"

bool isDpiScalingEnabled(int argc, char **argv)
{
    return std::none_of(
        argv, argv + argc, [](const char *argument) { return qstrcmp(argument, "-noDpiScaling") == 0; });
}

// Must run before the application object is created, since Qt takes these attributes into account
// at that time. A non-empty environment variable leaves the user's own choice in force.
void enableDpiScaling()
{
    if (qEnvironmentVariableIsEmpty("QT_ENABLE_HIGHDPI_SCALING")
        && qEnvironmentVariableIsEmpty("QT_AUTO_SCREEN_SCALE_FACTOR"))
        QCoreApplication::setAttribute(Qt::AA_EnableHighDpiScaling);
    if (qEnvironmentVariableIsEmpty("QT_SCALE_FACTOR_ROUNDING_POLICY"))
        QGuiApplication::setHighDpiScaleFactorRoundingPolicy(Qt::HighDpiScaleFactorRoundingPolicy::PassThrough);
    QCoreApplication::setAttribute(Qt::AA_UseHighDpiPixmaps);
}

bool isSetupWizardNeeded(const QStringList &arguments)
{
    const int option = arguments.indexOf("-ini");
    // When "-ini" is the last argument, value() yields an empty string, which is no file, so the
    // checks below still decide.
    if (option >= 0 && QFileInfo(arguments.value(option + 1)).isFile())
        return false;
    return !QFile::exists(QCoreApplication::applicationDirPath() + "/lumora.ini")
        && !QFile::exists(AppSettings::appDataFolder() + "lumora.ini")
        && !QSettings(product::maker, product::name).contains("Start/language")
        && QSettings(QSettings::SystemScope, product::maker, product::name).value("setupWizard", true).toBool();
}
