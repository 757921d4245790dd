// A message box with "Don't ask again". Each message has a bit in AppSettings::showAgain; once that
// is set, the remembered answer is given without asking. The user is told when that declines something.
#pragma once

#include <QMessageBox>

class DlgMessage : public QMessageBox {
    Q_OBJECT

public:
    enum Type { Notice, YesNo, OkCancel, YesNoCancel, OkNoCancel };
    enum Number : uint {
        LosslessModifiesOriginal = 0x1,
        ConvertToRgb = 0x2,
        SaveIptcChanges = 0x4,
        OverwriteFile = 0x8,
        AllMetadataLost = 0x10,
        SomeMetadataLost = 0x20,
        OverwriteIptcOfAll = 0x100,
        CachedThumbnailsSmaller = 0x200,
        LargeSession = 0x400,
        FieldsNotLoaded = 0x2000,
        BatchDeletesOriginals = 0x4000,
        GhostscriptMissing = 0x8000,
        Quit = 0x10000,
        OverwriteOriginals = 0x20000,
        CatalogDisabled = 0x40000,
        XmpEditorIsBetter = 0x100000,
        BatchKeepsOriginal = 0x200000,
        OverwriteFaceRegions = 0x400000,
        CodedAgain = 0x800000,
        ProfilesKept = 0x1000000,
        MoveFolder = 0x2000000,
        SideFilesKept = 0x4000000,
    };

    DlgMessage(const QString &title, const QString &text, const QString &detail, QWidget *parent);

    // The pressed standard button; for YesNo, Yes comes back as Ok and No as Cancel.
    static int ask(
        QWidget *parent, const QString &title, const QString &text, const QString &detail, uint number, int type);
    static int ask(QWidget *parent, const QString &title, const QString &text, uint number, int type);
    // Ok for Yes, Cancel for No. Only consent is remembered: else a command would silently do nothing from then on.
    static int confirm(QWidget *parent, const QString &title, const QString &text, uint number);
    static int confirm(
        QWidget *parent, const QString &title, const QString &text, const QString &detail, uint number, int type);
    static int execType(DlgMessage *box, int type);

private:
    static void tellOfRefusal(QWidget *parent, const QString &title, const QString &text, uint number);
};
