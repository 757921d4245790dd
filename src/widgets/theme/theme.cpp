#include "widgets/theme/theme.h"

#include "core/appsettings.h"
#include "core/icons.h"
#include "core/mythumbsettings.h"
#include "core/viewsettings.h"
#include "platform/session.h"
#include "widgets/theme/flatstyle.h"

static int appliedTheme = Theme::Default;
// What the theme has set. The desktop may replace both at any time.
static QPalette ownPalette;
static QPointer<QStyle> ownStyle;

static QColor gray(int level)
{
    return QColor(level, level, level);
}

static QString readText(const QString &path)
{
    QFile file(path);
    return file.open(QIODevice::ReadOnly) ? QString::fromUtf8(file.readAll()) : QString();
}

static void useStyle(const QString &name)
{
    if (name.compare("fusion", Qt::CaseInsensitive) == 0) {
        if (!qobject_cast<FlatStyle *>(QApplication::style()))
            QApplication::setStyle(new FlatStyle);
    } else if (name.compare(QApplication::style()->objectName(), Qt::CaseInsensitive) != 0) {
        QApplication::setStyle(name);
    }
}

// Keeps a selection readable in a pane that doesn't have the focus.
static void setInactiveHighlight(QPalette &palette)
{
    palette.setColor(QPalette::Inactive, QPalette::Highlight, QColor(33, 100, 168));
    palette.setColor(QPalette::Inactive, QPalette::HighlightedText, Qt::white);
}

static QPalette lightPalette()
{
    QPalette palette = QApplication::style()->standardPalette();
    QApplication::style()->polish(palette);
    setInactiveHighlight(palette);
    return palette;
}

// The desktop's, which may be light or dark.
static QPalette defaultPalette()
{
    QApplication::setPalette(QPalette());
    QPalette palette = QApplication::palette();
    setInactiveHighlight(palette);
    return palette;
}

// What the dark and the black theme have in common.
static QPalette whiteOnDarkPalette(
    const QColor &window, const QColor &base, const QColor &alternateBase, const QColor &disabledText)
{
    QPalette palette = QApplication::palette();
    palette.setColor(QPalette::Window, window);
    palette.setColor(QPalette::Button, window);
    palette.setColor(QPalette::Base, base);
    palette.setColor(QPalette::AlternateBase, alternateBase);
    for (QPalette::ColorRole role : { QPalette::WindowText, QPalette::Text, QPalette::ButtonText }) {
        palette.setColor(role, Qt::white);
        palette.setColor(QPalette::Disabled, role, disabledText);
    }
    palette.setColor(QPalette::ToolTipBase, Qt::black);
    palette.setColor(QPalette::ToolTipText, Qt::white);
    palette.setColor(QPalette::BrightText, Qt::red);
    palette.setColor(QPalette::Link, QColor(42, 130, 218));

    // Left as they are in the light theme, these would draw white frames and black hints.
    palette.setColor(QPalette::PlaceholderText, gray(150));
    palette.setColor(QPalette::Light, gray(window.red() + 32));
    palette.setColor(QPalette::Midlight, gray(window.red() + 16));
    palette.setColor(QPalette::Mid, gray(window.red() + 24));
    palette.setColor(QPalette::Dark, gray(window.red() - 18));
    palette.setColor(QPalette::Shadow, Qt::black);
    palette.setColor(QPalette::LinkVisited, QColor(160, 130, 230));
    palette.setColor(QPalette::Disabled, QPalette::Light, gray(53));
    palette.setColor(QPalette::Disabled, QPalette::Base, window);
    return palette;
}

static QPalette darkPalette()
{
    QPalette palette = whiteOnDarkPalette(gray(53), gray(25), gray(37), gray(127));
    palette.setColor(QPalette::Highlight, QColor(42, 130, 218));
    palette.setColor(QPalette::Disabled, QPalette::Highlight, gray(80));
    palette.setColor(QPalette::HighlightedText, Qt::white);
    palette.setColor(QPalette::Disabled, QPalette::HighlightedText, gray(127));
    setInactiveHighlight(palette);
    return palette;
}

static QPalette blackPalette()
{
    QPalette palette = whiteOnDarkPalette(gray(25), Qt::black, gray(25), gray(128));
    palette.setColor(QPalette::HighlightedText, Qt::black);
    setInactiveHighlight(palette);
    return palette;
}

static QString builtInStyleSheet(const QString &name)
{
    const QString folder = ":/lumora/Resources/themes/";
    return readText(folder + name + ".qss") + readText(folder + "darkcommon.qss");
}

static QPalette paletteOf(int theme)
{
    return theme == Theme::Dark ? darkPalette()
        : theme == Theme::Black ? blackPalette()
        : theme == Theme::Light ? lightPalette()
                                : defaultPalette();
}

// A widget that was made under a style sheet doesn't follow the application's palette when the sheet is gone. Qt also
// gives it for its own what it had only inherited; nobody else sets the colours of buttons.
static void setPaletteEverywhere(const QPalette &palette)
{
    QApplication::setPalette(palette);
    for (QWidget *widget : QApplication::allWidgets()) {
        const QPalette own = widget->palette();
        const bool isLeftOver = own.isBrushSet(QPalette::Active, QPalette::Button)
            || own.isBrushSet(QPalette::Active, QPalette::ButtonText);
        widget->setPalette(isLeftOver && widget->styleSheet().isEmpty() ? QPalette() : own);
    }
}

// Everything else that depends on the theme goes by these colours, as no desktop tells reliably whether it is dark.
static void usePalette(const QPalette &palette)
{
    const bool isDark = palette.color(QPalette::Window).lightness() < 128;
    Theme::shade = appliedTheme == Theme::Black ? Theme::Black : isDark ? Theme::Dark : Theme::Light;
    setThemeIconPaths();
    setPaletteEverywhere(palette);
    ownPalette = QApplication::palette();
    // Some desktops never tell a program again that has set one.
    QCoreApplication::setAttribute(Qt::AA_SetPalette, appliedTheme != Theme::Default);
}

static void onDesktopChanged();

static void watchDesktop()
{
    static const QMetaObject::Connection palette
        = QObject::connect(qApp, &QGuiApplication::paletteChanged, qApp, onDesktopChanged, Qt::QueuedConnection);
    if (ownStyle != QApplication::style()) {
        ownStyle = QApplication::style();
        QObject::connect(ownStyle, &QObject::destroyed, qApp, onDesktopChanged, Qt::QueuedConnection);
    }
}

// When the user gives his desktop another look, KDE sets its style and colours in all programs, whatever theme they
// have.
static void onDesktopChanged()
{
    const bool keepsStyle = appliedTheme == Theme::Default || QApplication::style() == ownStyle;
    if (keepsStyle && QApplication::palette() == ownPalette)
        return;
    if (appliedTheme == Theme::Default)
        usePalette(defaultPalette());
    else if (appliedTheme == Theme::Custom)
        applyCustomSheet(qApp->styleSheet());
    else
        applyTheme(appliedTheme);
}

bool applyTheme(int theme)
{
    const QString nativeStyle = platform::nativeStyleName();
    appliedTheme = theme;
    if (theme == Theme::Custom)
        return false;

    if (!qApp->styleSheet().isEmpty())
        qApp->setStyleSheet(QString());
    if (theme < Theme::Black || theme > Theme::Default)
        return true;

    useStyle(theme == Theme::Default ? nativeStyle : "fusion");
    usePalette(paletteOf(theme));
    if (theme == Theme::Dark || theme == Theme::Black)
        qApp->setStyleSheet(builtInStyleSheet(theme == Theme::Dark ? "dark" : "black"));
    watchDesktop();
    return true;
}

void applyStoredTheme()
{
    const AppSettings *settings = AppSettings::instance();
    const int theme = settings->settings().value("Start/style", Theme::Default).toInt();
    if (!applyTheme(std::min<int>(theme, Theme::Custom)) && !applyStyleSheet(settings->userDataFolder()))
        applyTheme(Theme::Default);
}

void applyThemeColors()
{
    ViewSettings *viewer = ViewSettings::instance();
    MyThumbSettings *browser = MyThumbSettings::instance();
    ThumbAppearance &thumbnails = browser->appearance;
    for (ThemeValue<QColor> *color : { &viewer->backColor, &viewer->fullBackColor, &browser->prevBackColor,
             &thumbnails.defaultLabelColor, &thumbnails.defaultLabelBColor, &thumbnails.thumbBackColor,
             &thumbnails.borderColor, &thumbnails.thumbBorderColor })
        color->followTheme();
    thumbnails.useShadow.followTheme();
}

bool applyStyleSheet(const QString &folder)
{
    const QString sheet = readText(folder + "style_sheet.qss");
    if (!sheet.isEmpty())
        applyCustomSheet(sheet + readText(folder + "style_sheet_win.qss"));
    return !sheet.isEmpty();
}

void applyCustomSheet(const QString &sheet)
{
    QDir::setSearchPaths("UI", { QCoreApplication::applicationDirPath() + "/UI" });
    useStyle("fusion");
    usePalette(lightPalette());
    qApp->setStyleSheet(sheet);
    // What the sheet leaves alone, such as icons and check marks, must stand out from its background.
    QMainWindow probe;
    probe.resize(8, 8);
    if (probe.grab().toImage().pixelColor(4, 4).lightness() < 128)
        usePalette(darkPalette());
    watchDesktop();
}

void setThemeIconPaths()
{
    useIconTheme(isDarkInterface());
}

int currentTheme()
{
    return appliedTheme;
}

bool isDarkInterface()
{
    return Theme::shade != Theme::Light;
}
