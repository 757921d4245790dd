/*
 * Switches between the built-in themes, a custom style sheet and a simulated desktop, and checks
 * the palettes, style sheets and painted pixels that follow. The theme belongs to the whole
 * application and outlasts a test, so most tests begin by applying the one they need. Desktop
 * takes the place of Qt's platform theme to send colour changes through the same path as a real
 * system. The later tests paint or operate single controls under the light theme.
 */
#include "core/mythumbsettings.h"
#include "core/viewsettings.h"
#include "tests/support/testing.h"
#include "widgets/theme/theme.h"
#include "widgets/themedmenu.h"

#include <QComboBox>
#include <QDockWidget>
#include <QLabel>
#include <QMainWindow>
#include <QPainter>
#include <QScrollBar>
#include <QStyleOption>

#include <private/qguiapplication_p.h>
#include <qpa/qplatformtheme.h>
#include <qpa/qwindowsysteminterface.h>

// A desktop whose colours the user changes.
class Desktop : public QPlatformTheme {
public:
    // Puts itself in place of the platform theme and keeps the former one, which the destructor
    // puts back. It must therefore be destroyed before the application is.
    Desktop()
        : usual(std::exchange(QGuiApplicationPrivate::platform_theme, this))
    {
    }
    ~Desktop() override { QGuiApplicationPrivate::platform_theme = usual; }

    void setWindowColor(const QColor &color)
    {
        colors = QPalette(color);
        // The change is only queued by this call. Flushing delivers it, and processEvents() runs
        // what was posted in response, so the new colours are in force on return.
        QWindowSystemInterface::handleThemeChange(nullptr);
        QWindowSystemInterface::flushWindowSystemEvents();
        QCoreApplication::processEvents();
    }

private:
    const QPalette *palette(Palette type) const override { return type == SystemPalette ? &colors : nullptr; }

    QPlatformTheme *const usual;
    QPalette colors;
};

class ThemeTest : public QObject {
    Q_OBJECT

    static QColor menuBackground()
    {
        ThemedMenu menu;
        menu.addAction("Entry");
        // Paints the menu without opening it and takes a pixel near the corner, away from the
        // entry's text.
        return menu.grab().toImage().pixelColor(2, 2);
    }

private slots:
    void darkAndBack()
    {
        QVERIFY(applyTheme(Theme::Light));
        const QPalette light = QApplication::palette();

        QVERIFY(applyTheme(Theme::Dark));
        QVERIFY(isDarkInterface() && qApp->styleSheet().contains("MainTab"));
        QCOMPARE(menuBackground(), QColor(42, 42, 42));

        QVERIFY(applyTheme(Theme::Default));
        QVERIFY(!isDarkInterface() && qApp->styleSheet().isEmpty());
        // The default theme has to arrive at the same palette as the light one, which takes a
        // desktop with light colours.
        QCOMPARE(QApplication::palette(), light);
        QVERIFY(menuBackground().lightness() > 200);
    }

    void defaultFollowsTheDesktop()
    {
        Desktop desktop;
        const QColor pale(240, 240, 240), dim(40, 44, 48);
        const ThumbAppearance &cells = MyThumbSettings::instance()->appearance;
        const auto shown = [&] {
            return QList<QColor>{ QApplication::palette().color(QPalette::Window), cells.thumbBackColor,
                ViewSettings::instance()->backColor };
        };
        applyTheme(Theme::Default);
        // Blue stands for a colour the user chose. It must survive the changes below, while the
        // thumbnail background, left at the theme's colour, goes from 38 to 234 and back.
        ViewSettings::instance()->backColor = Qt::blue;
        for (int time = 0; time < 2; ++time) {
            desktop.setWindowColor(dim);
            QVERIFY(isDarkInterface());
            QCOMPARE(shown(), (QList<QColor>{ dim, { 38, 38, 38 }, Qt::blue }));
            desktop.setWindowColor(pale);
            QVERIFY(!isDarkInterface());
            QCOMPARE(shown(), (QList<QColor>{ pale, { 234, 234, 234 }, Qt::blue }));
        }
        // As KDE does it, which asks nobody.
        applyTheme(Theme::Light);
        const QPalette light = QApplication::palette();
        // Sets the palette directly, without the desktop's notice. A fixed theme must put its own
        // palette back once events have run.
        QApplication::setPalette(QPalette(dim));
        QCoreApplication::processEvents();
        QCOMPARE(QApplication::palette(), light);

        // An explicit call does replace the chosen blue with the theme's colour.
        applyThemeColors();
        QCOMPARE(QColor(ViewSettings::instance()->backColor), QColor(241, 241, 241));
    }

    void customSheet()
    {
        QTemporaryDir dir;
        QVERIFY(!applyTheme(Theme::Custom));
        testing::writeFile(dir.filePath("style_sheet_win.qss"), "QMenu {}");
        // The additional sheet alone is not enough; the main one has to exist. The slash is added
        // because QTemporaryDir::path() ends without one.
        QVERIFY(!applyStyleSheet(dir.path() + '/'));
        testing::writeFile(dir.filePath("style_sheet.qss"), "QLabel {}");
        QVERIFY(applyStyleSheet(dir.path() + '/'));
        // The main sheet comes first, so where rules weigh the same, those of the additional sheet
        // win.
        QCOMPARE(qApp->styleSheet(), "QLabel {}QMenu {}");
        QVERIFY(!isDarkInterface());
        applyCustomSheet("QWidget { background: #202020; color: white }");
        // No theme was named here, so the darkness has to be found from the colours the sheet
        // sets.
        QVERIFY(isDarkInterface());
        QVERIFY(applyTheme(Theme::Light));
        QVERIFY(menuBackground().lightness() > 200);
    }

    void openWindowsFollowTheTheme()
    {
        // The sheet colours the open widgets, and the main window separately. None of it may
        // linger in their own palettes after a theme is applied.
        applyCustomSheet("QWidget { background: #202020; color: white } QMainWindow { color: red }");
        QMainWindow window;
        auto *dock = new QDockWidget("Info", &window);
        auto *label = new QLabel("Text", dock);
        dock->setWidget(label);
        window.addDockWidget(Qt::LeftDockWidgetArea, dock);
        window.show();
        // Each round goes through another theme and back to light, so colours left over from dark
        // or black would show in the comparison.
        for (const Theme::Id theme : { Theme::Light, Theme::Dark, Theme::Black }) {
            QVERIFY(applyTheme(theme));
            QVERIFY(applyTheme(Theme::Light));
            const QPalette light = QApplication::palette();
            for (const QWidget *widget : QWidgetList{ &window, dock, label }) {
                QCOMPARE(widget->palette().color(QPalette::WindowText), light.color(QPalette::WindowText));
                QCOMPARE(widget->palette().color(QPalette::Window), light.color(QPalette::Window));
            }
        }
    }

    void theScrollHandleReachesBothEnds()
    {
        applyTheme(Theme::Light);
        QScrollBar bar(Qt::Vertical);
        // With a range this large, multiplying it by a pixel position overflows an int.
        bar.setRange(0, INT_MAX - 1);
        bar.resize(12, 200);
        // The press at the top must take hold of the handle. Dragging to 199, the last pixel of
        // 200, then has to give exactly the maximum.
        QTest::mousePress(&bar, Qt::LeftButton, {}, QPoint(6, 2));
        QVERIFY(bar.isSliderDown());
        QMouseEvent drag(QEvent::MouseMove, QPoint(6, 199), Qt::NoButton, Qt::LeftButton, {});
        QApplication::sendEvent(&bar, &drag);
        QCOMPARE(bar.value(), bar.maximum());
    }

    void shortListsNeedNoScrolling()
    {
        applyTheme(Theme::Light);
        QComboBox combo;
        combo.addItems({ "Replace", "Ask", "Skip", "Rename" });
        combo.show();
        combo.showPopup();
        QCOMPARE(combo.view()->verticalScrollBar()->maximum(), 0);
    }

    void tabsOfDocksKeepTheirWholeNames()
    {
        applyTheme(Theme::Light);
        QMainWindow window;
        // Declared after the window, so they are destroyed before it and it doesn't try to delete
        // them as its children.
        QDockWidget folders("Folders"), favorites("Favorites");
        window.setDockOptions(QMainWindow::VerticalTabs);
        window.addDockWidget(Qt::LeftDockWidgetArea, &folders);
        window.tabifyDockWidget(&folders, &favorites);
        window.setFixedSize(300, 100);
        window.show();
        const auto *tabs = window.findChild<QTabBar *>();
        // The tabs stand at the side and their text runs upwards, so it is the height that must
        // hold the name, even in a window only 100 pixels high.
        QVERIFY(tabs->tabRect(1).height() > tabs->fontMetrics().horizontalAdvance(favorites.windowTitle()));
    }

    void theBandOfAListLeavesNoEdgeBehind()
    {
        applyTheme(Theme::Light);
        QImage list(100, 100, QImage::Format_RGB32);
        list.fill(Qt::white);
        const QImage empty = list;
        // At this scale the band from 10 to 41 covers the pixels from 12.5 to 51.25. Those wholly
        // inside are 13 to 50; 12 and 51 are covered only in part and must stay white.
        list.setDevicePixelRatio(1.25);
        QStyleOptionRubberBand band;
        band.rect = QRect(10, 10, 31, 31);
        QPainter painter(&list);
        qApp->style()->drawControl(QStyle::CE_RubberBand, &band, &painter);
        painter.end();
        // Makes sure that something was painted, or the comparison at the end would prove nothing.
        QVERIFY(list.pixelColor(30, 30) != Qt::white);
        // The pixels that lie wholly in the band's place are painted again.
        list.setDevicePixelRatio(1);
        QPainter(&list).fillRect(QRect(QPoint(13, 13), QPoint(50, 50)), Qt::white);
        QCOMPARE(list, empty);
    }
};

TEST_CLASS(ThemeTest)
#include "theme_test.moc"
