// A viewer over a folder of three small pictures, and a user who answers its dialogs.
#pragma once

#include "core/appsettings.h"
#include "core/viewsettings.h"
#include "tests/image/testimages.h"
#include "viewer/baseviewwindow.h"
#include "viewer/viewfilelist.h"
#include "views/picture/mybitmapview.h"
#include "views/picture/myview.h"
#include "widgets/commands/mainmenu.h"
#include "widgets/threadprogress.h"

#include <QFileDialog>

#include <functional>

namespace testing {

// An answer is the text of a button, or the path to give to a file dialog; "Save" takes the one that it
// proposes. A dialog for which none is left is cancelled.
class ScriptedUser : public QObject {
public:
    ScriptedUser() { startTimer(5); }

    QStringList answers;
    QStringList seen;                      // the dialogs' titles
    std::function<void(QDialog *)> before; // what else the user does in a dialog

private:
    void timerEvent(QTimerEvent *) override
    {
        auto *dialog = qobject_cast<QDialog *>(QApplication::activeModalWidget());
        if (!dialog || qobject_cast<MyProgressThreadDialog *>(dialog) || dialog->property("answered").toBool())
            return;
        dialog->setProperty("answered", true);
        // After a No to its question, a file dialog comes back.
        connect(dialog, &QDialog::finished, dialog, [dialog] { dialog->setProperty("answered", false); });
        seen << dialog->windowTitle();
        if (before)
            before(dialog);
        const QString answer = answers.isEmpty() ? QString() : answers.takeFirst();
        QTimer::singleShot(0, dialog, [=] { give(dialog, answer); });
    }

    static void give(QDialog *dialog, const QString &answer)
    {
        if (qobject_cast<QFileDialog *>(dialog) && !answer.isEmpty()) {
            if (answer != "Save")
                dialog->findChild<QLineEdit *>("fileNameEdit")->setText(answer);
            return dialog->accept();
        }
        for (QPushButton *button : dialog->findChildren<QPushButton *>()) {
            if (button->text().remove('&') == (answer.isEmpty() ? "Cancel" : answer))
                return button->click();
        }
        dialog->reject();
    }
};

struct ViewerFixture {
    ViewerFixture()
    {
        static_cast<AppOptions &>(*AppSettings::instance()) = AppOptions();
        AppSettings::instance()->useRecycleBin = false;
        *ViewSettings::instance() = ViewSettings();
        ViewSettings::instance()->scanFiles = false;
        // The width tells which one is shown.
        quadrants(40, 20).save(path("a.png"));
        quadrants(50, 20).save(path("b.png"));
        quadrants(60, 20).save(path("c.png"));
        window = std::make_unique<BaseViewWindow>(nullptr, nullptr);
        window->resize(500, 400);
    }

    QString path(const QString &name) const { return folder.filePath(name); }
    QString shownName() const { return window->currentFilename().section('/', -1); }
    QSize shownSize() const { return window->bitmapView()->bitmap().size(); }
    QSize sizeOnDisk(const QString &name) const { return QImage(path(name)).size(); }

    bool open(const QString &name)
    {
        const bool shown = window->open(path(name));
        // On a busy machine the disk answers late, and the picture comes in the background.
        window->view()->waitLoading();
        window->files()->completeList();
        return shown;
    }

    bool openTurned(const QString &name)
    {
        const bool shown = open(name);
        window->onRotate90();
        return shown && window->isModified();
    }

    void trigger(const char *command)
    {
        window->updateMenu();
        window->commands()->action(command)->trigger();
    }

    QTemporaryDir folder;
    ScriptedUser user;
    std::unique_ptr<BaseViewWindow> window;
};

} // namespace testing
