// What the IPTC and the XMP editor have in common: one file after another is shown beside its fields and written,
// or all at once, or the viewer's picture in memory. Made for one run. GUI thread.
#pragma once

#include "core/unsavedwork.h"
#include "image/bitmap.h"
#include "image/metadataedits.h"
#include "items/model/itemselection.h"

#include <QDialog>

class ItemModel;
class PhotoStepper;
class QAbstractButton;
class QCheckBox;
class QDialogButtonBox;
class QLabel;
class QSettings;
class SelectionSource;

class MetadataDialog : public QDialog {
    Q_OBJECT

public:
    // Answers whether something was written.
    bool execForSelection(const SelectionSource &source);
    // `takeChange` is for the picture, and called before the dialog closes: at a logout the picture may be saved next.
    // With `inMemoryOnly` it is for that alone, and not in the file yet; that is so without a list, too.
    using TakeChange = std::function<void(const MetadataEdits::Change &change, bool inMemoryOnly)>;
    void execForImage(const QString &path, const Bitmap &picture, const ZovFileInfo &info, ItemModel *list,
        const TakeChange &takeChange);
    void reject() override;

protected:
    struct Controls {
        PhotoStepper *photo;
        QDialogButtonBox *buttonBox; // Save, SaveAll, Open (for "Apply") and Cancel
        QAbstractButton *pbLoad, *pbSave, *pbClear;
        QCheckBox *cbClearFields;
    };

    // The group is also the title of questions.
    MetadataDialog(const char *settingsGroup, QWidget *parent);
    void setControls(const Controls &newControls);
    // "Apply" saves what the fields show as this template. Answers whether it was saved.
    bool execForTemplateFile(const QString &path);

    virtual void readSettings(const QSettings &settings) = 0;
    virtual void saveSettings(QSettings &settings) = 0;
    virtual void setMultipleSelectionEnabled(bool enabled) = 0;
    // What the file holds now; false when that can't be edited. Null blocks: it has none.
    virtual bool readFile(const QString &path) = 0;
    virtual bool readMetadata(const ZOV_METADATA_BLOCK *blocks) = 0;
    // Whether the file of the viewer's picture can take the new values. Else they stay in memory until the picture is
    // saved.
    virtual bool canWriteFile(const QString &) const { return true; }
    virtual void showMetadata() = 0;
    virtual void clearFields() = 0;
    virtual bool checkRequired() = 0;
    // Tells the user about failures, and then answers false.
    virtual bool writeFiles(const ItemSelection &files, bool all) = 0;
    // What the user has changed in the fields; it outlives the dialog.
    virtual MetadataEdits::Change pictureChange() const = 0;
    virtual void loadTemplate() = 0;
    virtual bool saveTemplate(const QString &path) = 0;

    void markChanged(bool state = true) { changed |= state; }
    // The fields were empty from the start, so they say nothing about what the photo holds.
    bool hidesMetadata() const { return hidden; }
    // Texts go in as placeholders, which each file expands, or as what they stand for in the one picture.
    bool usesPlaceholders() const { return image.isNull(); }
    QString expandPlaceholder(const QString &placeholder) const;
    const QString &picturePath() const { return imagePath; }
    void reportTemplate(const QString &path, bool saving);

private:
    using QDialog::exec;
    void closeEvent(QCloseEvent *event) override;
    void keyPressEvent(QKeyEvent *event) override;
    QString settingsKey(const char *key) const { return group + '/' + key; }
    int runDialog();
    void setMetadataHidden(bool hides);
    void noteWritten();
    void readCurrent();
    bool mayLeave();
    bool mayClose();
    bool write(ItemModel *list);
    bool writeTemplate();
    void askAndWriteAll();
    bool writeAll();
    void askAndSaveTemplate();

    const QString group;
    Controls controls{};
    Bitmap image; // null over a selection
    TakeChange takeChange;
    QString imagePath;
    QString templatePath;
    QLabel *hiddenHint = nullptr;
    const ZovFileInfo *imageInfo = nullptr;
    ItemModel *model = nullptr;
    bool written = false;
    bool writtenToOne = false; // of several, the last time
    bool changed = false;
    bool hidden = false;
    const UnsavedWork unsavedWork{ [this] { return changed; } };
};
