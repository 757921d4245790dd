#include "widgets/dlgmessage.h"

#include "core/appsettings.h"
#include "widgets/cursorscope.h"
#include "widgets/forms.h"
#include "widgets/notice.h"

DlgMessage::DlgMessage(const QString &title, const QString &text, const QString &detail, QWidget *parent)
    : QMessageBox(parent)
{
    setWindowFlag(Qt::WindowContextHelpButtonHint, false);
    setWindowTitle(title);
    setTextFormat(Qt::PlainText);
    setText(detail.isEmpty() ? text + '\n' : text);
    setInformativeText(detail);
    setCheckBox(new QCheckBox(tr("Don't ask again"), this));
}

int DlgMessage::execType(DlgMessage *box, int type)
{
    switch (type) {
    case YesNo:
    case YesNoCancel:
        box->setIcon(Question);
        box->setStandardButtons(type == YesNo ? Yes | No : Yes | No | Cancel);
        // Whoever lets one change go has not agreed to lose all later ones without a word.
        if (type == YesNoCancel)
            connect(box->checkBox(), &QCheckBox::toggled, box->button(No), &QWidget::setDisabled);
        break;
    case OkCancel:
        box->setIcon(Warning);
        box->setStandardButtons(Ok | Cancel);
        break;
    case OkNoCancel:
        box->setIcon(Information);
        box->setStandardButtons(Ok | No | Cancel);
        break;
    default:
        box->setIcon(Information);
        box->setStandardButtons(Ok);
        box->checkBox()->setText(tr("Don't show again"));
    }
    moveToEndOfTabOrder({ box->checkBox() }); // between the text and the buttons the Tab key would pass it over
    const int button = box->exec();
    return button > 0 ? button : int(Cancel);
}

static int asOkOrCancel(int button)
{
    return button == QMessageBox::Yes ? QMessageBox::Ok : button == QMessageBox::No ? QMessageBox::Cancel : button;
}

// Who has forgotten that answer would take the change for made.
void DlgMessage::tellOfRefusal(QWidget *parent, const QString &title, const QString &text, uint number)
{
    const QString reason
        = tr("Nothing was done, since you have declined this before and chosen not to be asked again.");
    QMessageBox *box = showNotice(parent, title, text.trimmed() + "\n\n" + reason, Information);
    const QAbstractButton *again = box->addButton(tr("&Ask me again"), ActionRole);
    connect(again, &QAbstractButton::clicked, box, [number] { AppSettings::instance()->showAgain &= ~number; });
}

int DlgMessage::ask(
    QWidget *parent, const QString &title, const QString &text, const QString &detail, uint number, int type)
{
    AppSettings *settings = AppSettings::instance();
    const auto answerFor = [type](int button) { return type == YesNo ? asOkOrCancel(button) : button; };
    const int remembered = settings->showAgainResults.value(int(number), Ok);
    if ((settings->showAgain & number) && !(type == YesNoCancel && remembered == No)) {
        const int answer = answerFor(remembered);
        if (answer == Cancel)
            tellOfRefusal(parent, title, text, number);
        return answer;
    }

    const CursorScope cursor(Qt::ArrowCursor);

    QPointer<DlgMessage> box = new DlgMessage(title, text, detail, parent);
    if (detail.contains("a href")) {
        box->setTextFormat(Qt::RichText);
        box->setTextInteractionFlags(Qt::LinksAccessibleByMouse);
    }
    if (number == CachedThumbnailsSmaller)
        box->setWindowTitle(tr("Catalog Thumbnails"));
    else if (number == CatalogDisabled)
        box->setWindowTitle(tr("Catalog"));
    box->setWindowIcon(QIcon());

    const int button = execType(box, type);
    if (box && box->checkBox()->isChecked()) {
        settings->showAgain |= number;
        settings->showAgainResults.insert(int(number), button);
    }
    delete box;
    return answerFor(button);
}

int DlgMessage::ask(QWidget *parent, const QString &title, const QString &text, uint number, int type)
{
    return ask(parent, title, text, QString(), number, type);
}

int DlgMessage::confirm(
    QWidget *parent, const QString &title, const QString &text, const QString &detail, uint number, int type)
{
    AppSettings *settings = AppSettings::instance();
    // Older settings may hold a refusal.
    if ((settings->showAgain & number) && asOkOrCancel(settings->showAgainResults.value(int(number), Ok)) == Ok)
        return Ok;

    const CursorScope cursor(Qt::ArrowCursor);
    QPointer<DlgMessage> box = new DlgMessage(title, text, detail, parent);
    const int answer = asOkOrCancel(execType(box, type));
    if (answer == Ok && box && box->checkBox()->isChecked()) {
        settings->showAgain |= number;
        settings->showAgainResults.remove(int(number));
    }
    delete box;
    return answer;
}

int DlgMessage::confirm(QWidget *parent, const QString &title, const QString &text, uint number)
{
    return confirm(parent, title, text, QString(), number, YesNo);
}

#include "moc_dlgmessage.cpp"
