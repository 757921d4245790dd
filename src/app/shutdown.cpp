#include "app/shutdown.h"

#include "app/lumora.h"
#include "app/programservices.h"
#include "app/singleapplication.h"
#include "core/appsettings.h"
#include "core/displaytext.h"
#include "items/model/temporaryfilelist.h"
#include "items/operations/markwriter.h"
#include "platform/processend.h"
#include "settings/dlgsettings.h"
#include "settings/dlgsettingspanel.h"
#include "widgets/notice.h"
#include "widgets/threadprogress.h"

#include <QDeadlineTimer>
#include <QDrag>

static const int leaveInterval = 20;

Shutdown::Shutdown(
    SingleApplication &application, platform::ProcessEnd &processEnd, Lumora &window, ProgramServices &services)
    : application(application)
    , window(window)
    , services(services)
{
    processEnd.watch(
        this, [this] { onEndRequested(); }, [this] { onDisplayLost(); });
    connect(&leaveTimer, &QTimer::timeout, this, &Shutdown::leaveDialogs);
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
    MarkWriter::instance()->finishUnseen();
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
    // Less than the process has left.
    constexpr int timeForWorkMs = 7000;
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
