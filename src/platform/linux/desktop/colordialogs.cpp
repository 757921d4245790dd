// Qt reads the pixel below the mouse itself, which a Wayland desktop answers with black.
#include "platform/colordialogs.h"

#include "platform/linux/desktop/portal.h"
#include "platform/screen.h"

#include <QApplication>
#include <QColorDialog>
#include <QDBusArgument>
#include <QEvent>
#include <QPushButton>

static const QString screenshots = "org.freedesktop.portal.Screenshot";

static void pickColor(QColorDialog *dialog)
{
    new platform::PortalRequest(
        dialog, screenshots, "PickColor", { QString(), QVariantMap() }, [dialog](const QVariantMap *results) {
            // Without results the dialog keeps the colour it had.
            if (!results)
                return;
            double red = 0, green = 0, blue = 0;
            // The colour arrives as a D-Bus structure of three doubles, which must be taken out in
            // this order.
            const auto color = results->value("color").value<QDBusArgument>();
            color.beginStructure();
            color >> red >> green >> blue;
            color.endStructure();
            dialog->setCurrentColor(QColor::fromRgbF(red, green, blue));
        });
}

static void letDesktopPick(QColorDialog *dialog)
{
    const auto buttons = dialog->findChildren<QPushButton *>();
    // Disconnecting succeeds only where the connection existed, so it finds the button and
    // silences Qt's own picking in one step. When the same dialog is shown again, nothing is left
    // to disconnect, and the button isn't wired twice.
    for (QPushButton *button : buttons) {
        // The button for the screen's colours has no name, and its text is another one in each language.
        if (!QObject::disconnect(button, SIGNAL(clicked()), dialog, SLOT(_q_pickScreenColor())))
            continue;
        QObject::connect(button, &QPushButton::clicked, dialog, [dialog] { pickColor(dialog); });
        platform::askForPortal(button, screenshots, [button](bool mayHave) { button->setVisible(mayHave); });
    }
}

// Sits on the application object and so sees the events of all dialogs, including those that Qt
// makes itself. It answers false throughout, so that the dialog still gets its event.
class ColorDialogWatcher : public QObject {
public:
    using QObject::QObject;

    bool eventFilter(QObject *shown, QEvent *event) override
    {
        if (event->type() != QEvent::Show)
            return false;
        if (auto *dialog = qobject_cast<QColorDialog *>(shown))
            letDesktopPick(dialog);
        return false;
    }
};

void platform::watchColorDialogs()
{
    // The application object is the parent and deletes the watcher.
    if (!seesWindows())
        qApp->installEventFilter(new ColorDialogWatcher(qApp));
}
