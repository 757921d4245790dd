#include "app/shutdown.h"

#include "app/lumora.h"
#include "app/programservices.h"
#include "app/singleapplication.h"
#include "core/appsettings.h"
#include "core/displaytext.h"
#include "core/unsavedwork.h"
#include "items/model/temporaryfilelist.h"
#include "items/operations/markwriter.h"
#include "platform/logoutquestion.h"
#include "platform/processend.h"
#include "platform/session.h"
#include "settings/dlgsettings.h"
#include "settings/dlgsettingspanel.h"
#include "widgets/notice.h"
#include "widgets/threadprogress.h"

#include <QDeadlineTimer>
#include <QDrag>
#include <QSessionManager>

static const int leaveInterval = 20;
static const int timeForWorkMs = 7000; // less than the process has left

Shutdown::Shutdown(
    SingleApplication &application, platform::ProcessEnd &processEnd, Lumora &window, ProgramServices &services)
    : application(application)
    , window(window)
    , services(services)
{
    processEnd.watch(
        this, [this] { onEndRequested(); }, [this] { onDisplayLost(); });
    connect(&leaveTimer, &QTimer::timeout, this, &Shutdown::leaveDialogs);
    // Qt would close all windows when the session only asks.
    QGuiApplication::setFallbackSessionManagementEnabled(false);
    connect(&application, &QGuiApplication::commitDataRequest, this, &Shutdown::onLogout);
}

void Shutdown::begin()
{
    // When the system ends us, nobody is there to read a message.
    if (!storeState() && !endRequested && !DlgSettings::hasToldOfUnsavedSettings())
        warnAboutUnsavedFile(nullptr, AppSettings::instance()->settings().fileName());
    application.leave();
    const QStringList kept = TemporaryFileList::instance()->takeChangedFiles();
    if (!kept.isEmpty() && !endRequested)
        showMessage(nullptr, QCoreApplication::translate("Lumora", "Open with"),
            QCoreApplication::translate("Lumora", "What other programs have changed of temporary copies is now here:")
                + "\n\n" + firstNames(kept));
    if (!endRequested) {
        MarkWriter::instance()->finish();
        QCoreApplication::sendPostedEvents(); // the lists' messages about files that can't be written
    }
    platform::ProcessEnd::startTimeLimit();
    // What waits for a dead server can't be ended, and a desktop that logs out would wait for the window of that.
    // Without a window it may end us at any time.
    if (endRequested) {
        MarkWriter::instance()->finishUnseen(timeForWorkMs);
        window.hide();
        QCoreApplication::processEvents(QEventLoop::ExcludeUserInputEvents); // tells the desktop
    }
    MarkWriter::instance()->finishUnseen();
}

// Here or in another program, the user may still decide to stay. If not, the end is requested, or comes without a word.
void Shutdown::onLogout(QSessionManager &manager)
{
    window.storeTabsUnasked(TabSession::Logout);
    AppSettings::instance()->settings().sync();
    if (!UnsavedWork::exists())
        return;
    const auto question = std::make_shared<platform::LogoutQuestion>();
    const bool stays = manager.allowsInteraction() && !mayLogOut();
    if (stays)
        manager.cancel();
    // GNOME takes its end for leave to go on, so the answer has to come first.
    QTimer::singleShot(0, this, [question, stays] {
        if (!stays)
            platform::LogoutQuestion::withdraw();
    });
}

bool Shutdown::mayLogOut()
{
    // GNOME lets all windows ask at once, and ends the session as soon as one of them has its answer.
    const platform::PendingAnswer answer;
    const bool mayGo = window.askBeforeLogout();
    if (mayGo && !answer.isLast()) {
        window.showMinimized(); // it may cover theirs
        while (!endRequested && !answer.isLast()) {
            constexpr int pollMs = 50;
            QThread::msleep(pollMs);
            QCoreApplication::processEvents(QEventLoop::ExcludeUserInputEvents);
        }
        platform::bringToForeground(&window);
    }
    // On X11, Qt is still in its round of ready sockets. One that was emptied meanwhile would be read again, and a file
    // dialog's watcher waits there for ever. Another round forgets it.
    QCoreApplication::processEvents(QEventLoop::ExcludeUserInputEvents, 100);
    return mayGo;
}

// Stored at once, since a job that can't be stopped may use up the time.
void Shutdown::onEndRequested()
{
    endRequested = true;
    storeState();
    leaveTimer.start(leaveInterval);
}

// As the user would: a question is declined, a job is stopped, a save runs to its end. Ending all
// event loops at once would give the commands answers that nobody has chosen.
void Shutdown::leaveDialogs()
{
    if (QWidget *popup = QApplication::activePopupWidget()) {
        popup->close();
    } else if (QWidget *dialog = QApplication::activeModalWidget()) {
        // Queued: closing may open another dialog, and a timer waits for its slot.
        QMetaObject::invokeMethod(dialog, &QWidget::close, Qt::QueuedConnection);
    } else if (thread()->loopLevel() > 1) {
        QDrag::cancel();
    } else {
        leaveTimer.stop();
        QCoreApplication::quit();
    }
}

void Shutdown::onDisplayLost()
{
    storeState();
    const QDeadlineTimer deadline(timeForWorkMs);
    finishThreadsWithProgress(timeForWorkMs);
    MarkWriter::instance()->finishUnseen(int(deadline.remainingTime()));
    services.abandon();
}

bool Shutdown::storeState()
{
    window.storeStateUnasked();
    return services.save();
}
