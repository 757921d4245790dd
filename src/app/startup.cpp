#include "app/startup.h"

#include "core/product.h"
#include "platform/density.h"

bool isDpiScalingEnabled(int argc, char **argv)
{
    return std::none_of(
        argv, argv + argc, [](const char *argument) { return qstrcmp(argument, "-noDpiScaling") == 0; });
}

// A scale of a few per cent enlarges nothing visibly, but blurs every icon and leaves the last column
// of some windows unpainted. Text follows the density in either case.
static Qt::HighDpiScaleFactorRoundingPolicy roundingPolicy()
{
    constexpr double plainDpi = 96, leastScaledDpi = 102;
    const double dpi = platform::desktopDpi();
    return dpi > plainDpi && dpi < leastScaledDpi ? Qt::HighDpiScaleFactorRoundingPolicy::Round
                                                  : Qt::HighDpiScaleFactorRoundingPolicy::PassThrough;
}

void enableDpiScaling()
{
    if (qEnvironmentVariableIsEmpty("QT_ENABLE_HIGHDPI_SCALING")
        && qEnvironmentVariableIsEmpty("QT_AUTO_SCREEN_SCALE_FACTOR"))
        QCoreApplication::setAttribute(Qt::AA_EnableHighDpiScaling);
    if (qEnvironmentVariableIsEmpty("QT_SCALE_FACTOR_ROUNDING_POLICY"))
        QGuiApplication::setHighDpiScaleFactorRoundingPolicy(roundingPolicy());
    QCoreApplication::setAttribute(Qt::AA_UseHighDpiPixmaps);
}

bool isSetupWizardNeeded(const QStringList &arguments)
{
    const int option = arguments.indexOf("-ini");
    if (option >= 0 && QFileInfo(arguments.value(option + 1)).isFile())
        return false;
    return !QFile::exists(QCoreApplication::applicationDirPath() + "/lumora.ini")
        && !QFile::exists(AppSettings::appDataFolder() + "lumora.ini")
        && !QSettings(product::maker, product::name).contains("Start/language")
        && QSettings(QSettings::SystemScope, product::maker, product::name).value("setupWizard", true).toBool();
}
