// Where a picture is to be saved. The name has its extension before anybody asks about overwriting, so that the
// question is about the file that will be written.
#pragma once

#include "core/formatlists.h"
#include "items/operations/exporttarget.h"

#include <QFileDialog>
#include <QPointer>

#include <functional>
#include <optional>

// The path, or that of a copy when another file beside the source has it, in whatever case of letters: one key would
// replace the camera's JPEG by the raw photo's. In another folder it is mostly an earlier result, which the user is
// asked about and may want to replace. For each name that the user hasn't typed.
QString proposedPath(const QString &path, const QString &source);

class SaveFileDialog : public QFileDialog {
    Q_OBJECT

public:
    SaveFileDialog(QWidget *parent, const QString &suggestedPath, int formatIndex, const QString &source = {});

    int selectedFormat() const;
    void accept() override;

private:
    void fillFormats();
    void addOptionsButton();
    void selectFormat(int formatIndex);
    void proposeName();
    int formatFor(const QString &name) const;
    QString completeName(const QString &path);

    const bool classic;
    const QString source;
    const QString baseName;
    QString proposed;
    QVector<FormatEntry> formats;
};

struct ExportedPicture {
    QString source; // the file that it comes from; empty: none
    const ZOV_BITMAP *bitmap;
    uint knownLosses = 0; // of the source, for ExportTarget::losses()
};

// Asks for a name and a format, as "Save as" without a title. The user has agreed to what goes with the file if it
// exists. Nothing on Cancel.
std::optional<ExportTarget> chooseExportTarget(QWidget *parent, const ExportedPicture &picture,
    const QString &suggestedPath, int &formatIndex, const QString &title = {});

// The same with a dialog of the caller's, who also tells what the file there would lose.
std::optional<ExportTarget> chooseExportTarget(const QPointer<QFileDialog> &dialog, const QString &source,
    const std::function<uint(const ExportTarget &target)> &losses);
