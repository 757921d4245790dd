#include "views/files/savefiledialog.h"

#include "core/appsettings.h"
#include "core/filenames.h"
#include "core/pathparts.h"
#include "image/loadoptions.h"
#include "image/losses.h"
#include "image/zovfrontend.h"
#include "platform/paths.h"
#include "views/files/options/dlgwritesettings.h"
#include "widgets/diskanswer.h"
#include "widgets/filedialogs.h"
#include "widgets/forms.h"
#include "widgets/notice.h"

static QString defaultExtension(int formatIndex)
{
    return QString::fromLatin1(zovGetFormatDefaultExtension(formatIndex));
}

QString proposedPath(const QString &path, const QString &source)
{
    const auto findFree = [=] {
        const PathParts parts(path);
        if (QDir::isAbsolutePath(source) && !platform::samePath(parts.folder, folderOfPath(source)))
            return path;
        const Spellings names(parts.folder);
        const QString taken = names.find(parts.fileName());
        if (taken.isEmpty() || platform::samePath(parts.folder + taken, source))
            return path;
        return parts.folder
            + AppSettings::instance()->makeCopyName(
                parts.baseName, parts.extension, [&](const QString &name) { return !names.find(name).isEmpty(); });
    };
    return askDisk(findFree).value_or(path);
}

SaveFileDialog::SaveFileDialog(QWidget *parent, const QString &suggestedPath, int formatIndex, const QString &source)
    : QFileDialog(parent, QString(), answeringPlace(folderOfPath(suggestedPath)))
    , classic(AppSettings::instance()->classicSaveDialog)
    , source(source)
    , baseName(PathParts(suggestedPath).baseName)
{
    // The desktop's own dialog has no room for a button.
    setOption(DontUseNativeDialog);
    setAcceptMode(AcceptSave);
    setOption(DontConfirmOverwrite);
    fillFormats();
    selectFormat(formatIndex);
    moveToEndOfTabOrder({ findChild<QWidget *>("fileTypeCombo") });
    if (!classic)
        addOptionsButton();
    moveToEndOfTabOrder({ findChild<QWidget *>("buttonBox") });
    improveFileDialog(this);

    if (!baseName.isEmpty())
        proposeName();
    // With another ending it may be another file's name. One that the user has chosen stays.
    connect(this, &QFileDialog::filterSelected, this, [this] {
        const PathParts chosen(findChild<QLineEdit *>("fileNameEdit")->text());
        if (!baseName.isEmpty() && chosen.folder.isEmpty() && chosen.baseName == PathParts(proposed).baseName)
            proposeName();
    });
    // Only beside the source is the name of a copy needed.
    connect(this, &QFileDialog::directoryEntered, this, [this] {
        if (!baseName.isEmpty() && findChild<QLineEdit *>("fileNameEdit")->text() == proposed)
            proposeName();
    });
}

void SaveFileDialog::proposeName()
{
    const QString extension = defaultExtension(selectedFormat()),
                  ending = extension.isEmpty() ? QString() : '.' + extension;
    // Qt would look for a bare name in the working directory.
    const QString path = proposedPath(directory().filePath(baseName + ending), source);
    // What follows a dot in the name must not be taken for its extension.
    proposed = fileNameOfPath(path.chopped(ending.size()));
    if (proposed.contains('.'))
        proposed = fileNameOfPath(path);
    selectFile(directory().filePath(proposed));
    // Qt leaves the field alone while it has the keys.
    auto *name = findChild<QLineEdit *>("fileNameEdit");
    name->setText(proposed);
    name->selectAll();
}

void SaveFileDialog::fillFormats()
{
    QStringList filters;
    if (classic) {
        QMap<QString, int> indexes;
        for (const QString &filter : writeFormatsFilter(indexes, true).split(";;", Qt::SkipEmptyParts))
            formats.append({ filter, indexes.value(filter) });
    } else {
        formats = formatFilterList(AppSettings::instance()->showMostUsedFormat);
    }
    for (FormatEntry &format : formats) {
        format.text = format.text.simplified(); // as QFileDialog will name it
        filters.append(format.text);
    }
    setNameFilters(filters);
}

void SaveFileDialog::addOptionsButton()
{
    auto *button = new QPushButton(QCoreApplication::translate("DlgConvertClass", "Options"), this);
    button->setAutoDefault(false);
    if (auto *grid = qobject_cast<QGridLayout *>(layout()))
        grid->addWidget(button, grid->rowCount(), 1, Qt::AlignLeft);

    const auto wantedFormat = [this] { return formatFor(findChild<QLineEdit *>("fileNameEdit")->text()); };
    const auto followFormat = [=] { button->setEnabled(ZOV::hasWriteOptions(wantedFormat())); };
    followFormat();
    connect(this, &QFileDialog::filterSelected, button, followFormat);
    connect(findChild<QLineEdit *>("fileNameEdit"), &QLineEdit::textChanged, button, followFormat);
    connect(button, &QPushButton::clicked, this,
        [=] { DlgWriteSettings::execForFormat(wantedFormat(), &LoadOptions::instance()->copySettings, this); });
}

// Who types "photo.png" wants a PNG file, whatever the list shows.
int SaveFileDialog::formatFor(const QString &name) const
{
    const int typed
        = hasExtensionOf(name, selectedFormat()) ? -1 : zovGetWritableFormatByPath(name.toUtf8().constData());
    return typed >= 0 && hasExtensionOf(name, typed) ? typed : selectedFormat();
}

int SaveFileDialog::selectedFormat() const
{
    for (const FormatEntry &format : formats) {
        if (format.text == selectedNameFilter())
            return format.formatIndex;
    }
    return -1;
}

void SaveFileDialog::selectFormat(int formatIndex)
{
    for (const FormatEntry &format : qAsConst(formats)) {
        if (format.formatIndex == formatIndex) {
            selectNameFilter(format.text);
            emit filterSelected(format.text);
            return;
        }
    }
}

QString SaveFileDialog::completeName(const QString &path)
{
    const QString extension = defaultExtension(selectedFormat());
    if (extension.isEmpty() || path.endsWith('.' + extension, Qt::CaseInsensitive))
        return path;
    if (classic) {
        const PathParts parts(path);
        return parts.folder + parts.baseName + '.' + extension;
    }

    if (const int format = formatFor(path); format != selectedFormat())
        selectFormat(format);
    return hasExtensionOf(path, selectedFormat()) ? path : path + '.' + extension;
}

void SaveFileDialog::accept()
{
    const QString typed = selectedFiles().value(0);
    if (!typed.isEmpty() && !QFileInfo(typed).isDir() && QFileInfo(typed).dir().exists()) {
        const QString complete = completeName(typed);
        selectFile(complete);
        // selectFile() leaves the field alone while it has the focus.
        findChild<QLineEdit *>("fileNameEdit")->setText(directory().relativeFilePath(complete));
    }
    QFileDialog::accept();
}

std::optional<ExportTarget> chooseExportTarget(const QPointer<QFileDialog> &dialog, const QString &source,
    const std::function<uint(const ExportTarget &target)> &losses)
{
    std::optional<ExportTarget> target;
    for (QString path; !target && !(path = choosePath(dialog)).isEmpty();) {
        target = askDisk([source, path] { return ExportTarget(source, path); });
        const auto mayReplace = [&] {
            return dialog
                && confirmWarning(dialog->parentWidget(), dialog->windowTitle(), target->question(losses(*target)));
        };
        if (target && target->exists && !mayReplace())
            target.reset();
    }
    return target;
}

std::optional<ExportTarget> chooseExportTarget(QWidget *parent, const ExportedPicture &picture,
    const QString &suggestedPath, int &formatIndex, const QString &title)
{
    const QPointer<SaveFileDialog> dialog = new SaveFileDialog(parent, suggestedPath, formatIndex, picture.source);
    dialog->setWindowTitle(title.isEmpty() ? QCoreApplication::translate("Misc", "Save as") : title);
    const auto target = chooseExportTarget(dialog.data(), picture.source, [&](const ExportTarget &file) {
        ZOV_SAVE_PARAMS params;
        LoadOptions::instance()->copySettings.toZovSaveOptionsEx(
            &params, dialog->selectedFormat(), picture.bitmap->type, 0);
        return file.losses(picture.bitmap, params, picture.knownLosses) & ~uint(Loss::Quality);
    });
    if (!dialog)
        return {};
    if (target)
        formatIndex = dialog->selectedFormat();
    delete dialog;
    return target;
}

#include "moc_savefiledialog.cpp"
