#include "views/files/openwith.h"

#include "core/knownformats.h"
#include "core/pathparts.h"
#include "image/bitmap.h"
#include "image/loadfailure.h"
#include "image/loadoptions.h"
#include "image/pictureload.h"
#include "image/zovfrontend.h"
#include "items/model/subject.h"
#include "items/model/temporaryfilelist.h"
#include "platform/components.h"
#include "platform/shell.h"
#include "views/files/useraction.h"
#include "widgets/diskanswer.h"
#include "widgets/filedialogs.h"
#include "widgets/notice.h"

#include <QApplication>
#include <QInputDialog>
#include <QSettings>

static const QString filesMark = "%1";
static const QString inputMark = "%input%";

static QStringList readList(QSettings *settings, const char *key, int length)
{
    QStringList list = settings->value(key).toStringList().mid(0, length);
    while (list.size() < length)
        list.append(QString());
    return list;
}

void OpenWith::load(QSettings *settings)
{
    paths = settings->value("Start/OpenWith").toStringList();
    names = readList(settings, "Start/OpenWithName", paths.size());
    parameters = readList(settings, "Start/OpenWithParam", paths.size());
    emit programListChanged();
}

void OpenWith::save(QSettings *settings) const
{
    settings->setValue("Start/OpenWith", paths);
    settings->setValue("Start/OpenWithName", names);
    settings->setValue("Start/OpenWithParam", parameters);
}

QString OpenWith::expandInput(const QString &parameters, QWidget *parent)
{
    if (!parameters.contains(inputMark))
        return parameters;
    const QString value = QInputDialog::getText(parent, QString(), tr("Enter a value"));
    return value.isEmpty() ? parameters : QString(parameters).replace(inputMark, value);
}

QStringList OpenWith::argumentsFor(const QStringList &parameters, const QStringList &files)
{
    if (parameters.filter(filesMark).isEmpty())
        return files + parameters;
    QStringList arguments;
    for (QString parameter : parameters) {
        if (!parameter.contains(filesMark))
            arguments << parameter;
        else if (!files.isEmpty())
            arguments << parameter.replace(filesMark, files.first()) << files.mid(1);
    }
    return arguments;
}

void OpenWith::openFiles(const QStringList &entry, const QStringList &files, QWidget *parent)
{
    const QString program = entry.value(0);
    if (!files.isEmpty() && !askForFacts(files.first()))
        return;
    TemporaryFileList::instance()->noteHandedOver(files);
    bool isOpen = true;
    if (program == "program" || program == "editor") {
        isOpen = files.isEmpty() || platform::openWithVerb(files.first(), program == "program" ? "open" : "edit");
    } else if (program == "application") {
        isOpen = platform::openWithApplication(entry.value(1), files);
    } else if (!program.isEmpty()) {
        const QStringList parameters = platform::splitArguments(expandInput(entry.value(1), parent));
        startUserProgram(parent, program, argumentsFor(parameters, files));
    }
    if (isOpen)
        return;
    const QString file = files.value(0);
    // We would open it ourselves if the user let us.
    const auto hint = askDisk([file] {
        ZovFileInfo info;
        return rareFormatText(file, ZOV::readInfo(file, info));
    });
    showMessage(parent, tr("Open with"),
        (tr("There seems to be no program for this file:") + '\n' + file + "\n\n" + hint.value_or(QString()))
            .trimmed());
}

static QString temporaryCopy(const Bitmap &bitmap, const QString &path)
{
    const QString folder = TemporaryFileList::instance()->createLasting(path),
                  file = folder + '/' + PathParts(path).baseName + ".png";
    ZovScopedBitmap picture;
    if (folder.isEmpty() || loadPicture(PictureSource(QString(), -1, bitmap, {}), { LoadColors::OfTheFile }, &picture)
        || ZOV::saveWithSettings(file, platform::WriteAs::ownFile(), &picture, knownFormatIndex(KnownFormat::Png),
               LoadOptions::instance()->saveSettings)
            != 0)
        return QString();
    return file;
}

void OpenWith::openImage(const QStringList &entry, const QString &path, QWidget *parent, const Bitmap &bitmap)
{
    const QString edited = bitmap.isNull() ? QString() : temporaryCopy(bitmap, path);
    const QStringList files
        = edited.isEmpty() ? Subject(ItemSelection::fromPaths({ path })).filesToRead() : QStringList(edited);
    if (!files.isEmpty())
        openFiles(entry, files, parent);
}

bool OpenWith::selectProgram(QString &path, QString &name)
{
    const QString folder = path.isEmpty() ? platform::programFolder() : path.section('/', 0, -2);
    const QString chosen
        = chooseOpenFile(QApplication::activeWindow(), tr("Select a program"), folder, platform::programFilter());
    if (chosen.isEmpty())
        return false;
    path = chosen;
    name = platform::programDescription(path);
    if (name.isEmpty())
        name = QFileInfo(path).completeBaseName();
    return true;
}

#include "moc_openwith.cpp"
