#include "app/startup.h"

#include "core/product.h"
#include "platform/density.h"

#include <QRegularExpression>

QString answerTo(const QStringList &arguments)
{
    const QStringList options = arguments.mid(1, arguments.indexOf("--", 1) - 1);
    if (options.contains("--version"))
        return QString("%1 %2\n").arg(product::name, product::version);
    QFile page(":/lumora/Resources/about/commandline.html");
    if (!options.contains("--help") || !page.open(QIODevice::ReadOnly))
        return {};
    QString text = QString::fromUtf8(page.readAll());
    text.remove(QRegularExpression("<[^>]*>"));
    return text.replace("&nbsp;", " ").replace("&lt;", "<").replace("&gt;", ">");
}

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
