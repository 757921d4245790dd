#include "platform/colordialogs.h"
#include "tests/support/desktopportal.h"
#include "tests/support/testing.h"

#include <QColorDialog>
#include <QPushButton>
#include <QtDBus/QDBusArgument>
#include <QtDBus/QDBusMetaType>

struct PickedColor {
    double red, green, blue;
};
Q_DECLARE_METATYPE(PickedColor)

static QDBusArgument &operator<<(QDBusArgument &argument, const PickedColor &color)
{
    argument.beginStructure();
    argument << color.red << color.green << color.blue;
    argument.endStructure();
    return argument;
}

static const QDBusArgument &operator>>(const QDBusArgument &argument, PickedColor &)
{
    return argument;
}

class ColorDialogsTest : public QObject {
    Q_OBJECT

    static QPushButton *pickButton(const QColorDialog &dialog)
    {
        const auto buttons = dialog.findChildren<QPushButton *>();
        const auto found = std::find_if(buttons.begin(), buttons.end(),
            [](const QPushButton *button) { return button->text().contains("Screen Color"); });
        return found == buttons.end() ? nullptr : *found;
    }

private slots:
    void initTestCase()
    {
        qputenv("WAYLAND_DISPLAY", "wayland-0");
        platform::watchColorDialogs();
        qDBusRegisterMetaType<PickedColor>();
    }

    void desktopPicksTheColor()
    {
        const testing::DesktopPortal portal([](const QString &method, const QVariantMap &) {
            const PickedColor picked = { 0x12 / 255.0, 0xa0 / 255.0, 0xc4 / 255.0 };
            return method == "PickColor" ? QVariantMap{ { "color", QVariant::fromValue(picked) } } : QVariantMap();
        });
        QColorDialog dialog;
        // Each time it is shown.
        for (const QColor before : { Qt::white, Qt::red }) {
            dialog.setCurrentColor(before);
            dialog.show();
            QVERIFY(QTest::qWaitForWindowActive(&dialog, testing::patienceMs));
            QVERIFY(pickButton(dialog)->isVisible());
            pickButton(dialog)->click();
            QTRY_COMPARE(dialog.currentColor(), QColor("#12a0c4"));
            dialog.hide();
        }
    }

    void noButtonWithoutAPortal()
    {
        QColorDialog dialog;
        dialog.show();
        QTRY_VERIFY(!pickButton(dialog)->isVisible());
    }
};

TEST_CLASS(ColorDialogsTest)
#include "colordialogs_test.moc"
