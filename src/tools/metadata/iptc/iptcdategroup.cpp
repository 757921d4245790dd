#include "tools/metadata/iptc/iptcdategroup.h"

#include "metadata/iptc/iptcfields.h"
#include "widgets/fields/datefields.h"
#include "widgets/fields/typeddate.h"
#include "widgets/formbinder.h"

#include <QComboBox>
#include <QDateEdit>
#include <QLineEdit>
#include <QRadioButton>
#include <QScopedValueRollback>

// In the order of the list; each file expands them when it is written.
static const QStringList placeholders{ "{Creation Date}", "{Modified Date}", "{EXIF:Date Taken}",
    "{EXIF:Date Digitized}", "{EXIF:Date}" };
static const QLatin1String dateForm("yyyyMMdd"), timeForm("hhmmss");

IptcDateGroup::IptcDateGroup(const Controls &controls, int dateDataset, int timeDataset, QObject *parent)
    : QObject(parent)
    , controls(controls)
    , dateDataset(dateDataset)
    , timeDataset(timeDataset)
{
    enableWith(controls.fixed, { controls.date, controls.time });
    enableWith(controls.ofFile, { controls.source });
    enableWith(controls.free, { controls.text, controls.textHint });
    controls.time->setDisplayFormat("HH:mm:ss");
    for (QRadioButton *row : { controls.fixed, controls.ofFile, controls.free })
        connect(row, &QRadioButton::clicked, this, [this] { touch(true, true); });
    connect(controls.date, &QDateEdit::dateChanged, this, [this] { touch(true, false); });
    connect(controls.time, &QTimeEdit::timeChanged, this, [this] { touch(true, true); });
    connect(controls.source, QOverload<int>::of(&QComboBox::activated), this, [this] { touch(true, true); });
    connect(controls.text, &QLineEdit::textEdited, this, [this] { touch(true, true); });
    setDateReader(controls.text, iptcDateOf);
    readWholeDates(controls.date);
    readWholeDates(controls.time);

    const QPair<QWidget *, QString> names[] = {
        { controls.fixed, tr("Date and time") },
        { controls.date, tr("Date") },
        { controls.time, tr("Time") },
        { controls.ofFile, tr("Date of the file") },
        { controls.source, tr("Date of the file") },
        { controls.free, tr("Date as a text") },
        { controls.text, tr("Date as a text") },
    };
    for (const auto &[control, name] : names)
        control->setAccessibleName(name);
}

void IptcDateGroup::touch(bool newDate, bool newTime)
{
    if (loading)
        return;
    dateTouched |= newDate;
    timeTouched |= newTime;
    emit changed();
}

void IptcDateGroup::load(const IptcFields &fields)
{
    const QScopedValueRollback<bool> notTheUser(loading, true);
    dateTouched = timeTouched = false;
    loadedDate = fields.text(dateDataset, {});
    loadedTime = fields.text(timeDataset, {});

    const int source = placeholders.indexOf(loadedDate);
    const QDate date = QDate::fromString(loadedDate, dateForm);
    (date.isValid() ? controls.fixed : source >= 0 ? controls.ofFile : controls.free)->setChecked(true);
    controls.date->setDate(date.isValid() ? date : QDate::currentDate());
    // "101530+0100"
    controls.time->setTime(QTime::fromString(loadedTime.left(6), timeForm));
    controls.source->setCurrentIndex(qMax(0, source));
    controls.text->setText(date.isValid() || loadedDate.startsWith('{') ? QString() : loadedDate);
}

void IptcDateGroup::store(IptcFields &target) const
{
    for (const auto &[dataset, value] : { std::pair(dateDataset, loadedDate), { timeDataset, loadedTime } }) {
        if (!value.isEmpty())
            target.setText(dataset, value);
    }
    if (dateTouched)
        storeDate(target);
}

void IptcDateGroup::storeDate(IptcFields &target) const
{
    if (controls.fixed->isChecked()) {
        target.setText(dateDataset, controls.date->date().toString(dateForm));
        if (timeTouched)
            target.setText(timeDataset, controls.time->time().toString(timeForm) + loadedTime.mid(6));
        return;
    }
    target.fields.remove(timeDataset); // it comes with the date of the file, and a text has none
    target.setText(dateDataset,
        controls.ofFile->isChecked() ? placeholders.value(controls.source->currentIndex())
                                     : iptcDateOf(controls.text->text()));
}

bool IptcDateGroup::checkDate(QWidget *parent) const
{
    const QString text = controls.text->text();
    if (!dateTouched || !controls.free->isChecked() || !iptcDateOf(text).isNull())
        return true;
    reportNoDate(parent, text, iptcDateOf);
    return false;
}

#include "moc_iptcdategroup.cpp"
