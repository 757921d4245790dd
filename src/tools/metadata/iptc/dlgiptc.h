// The IPTC editor: the datasets of IPTC-IIM, or their XMP counterparts, in tabs beside a preview. It also edits
// template files.
#pragma once

#include "metadata/iptc/iptcfields.h"
#include "tools/metadata/fields/fieldmenu.h"
#include "tools/metadata/metadatadialog.h"

#include <QMap>
#include <QSet>

#include <memory>

class IptcEditBase;
class IptcDateGroup;

namespace Ui {
class DlgIptcClass;
}

class DlgIptc : public MetadataDialog {
    Q_OBJECT

public:
    explicit DlgIptc(QWidget *parent = nullptr);
    ~DlgIptc() override;

    // Edits "<name>.iptc" in the user's data folder; without a name the user chooses a template. True when it was
    // saved.
    bool execForTemplate(const QString &name);

protected:
    void readSettings(const QSettings &settings) override;
    void saveSettings(QSettings &settings) override;
    void setMultipleSelectionEnabled(bool enabled) override;
    void showEvent(QShowEvent *event) override;
    bool readFile(const QString &path) override;
    bool readMetadata(const ZOV_METADATA_BLOCK *blocks) override;
    bool canWriteFile(const QString &path) const override;
    void showMetadata() override;
    void clearFields() override;
    bool checkRequired() override;
    bool writeFiles(const ItemSelection &files, bool all) override;
    MetadataEdits::Change pictureChange() const override;
    void loadTemplate() override;
    bool saveTemplate(const QString &path) override;

private slots:
    void onLoadV1();
    void onModeChanged(int mode);
    void onMenuRequested(int id, const QPoint &pt);
    void onKeywordInsert();
    void onFileImport();

private:
    void setupFields();
    void setupKeywordSources();
    void setupOtherFields();
    void loadCountries();
    int mergeFlags() const;
    IptcFields storeFields() const;
    void showFields(const IptcFields &newFields);
    void showCountry(const QString &code);
    void appendToField(int dataset, const QString &text);
    QString textOfField(int dataset) const;
    void addKeywords(const QString &entry);
    void addCategory(const QModelIndex &category);
    void loadKeywordTextFile(const QString &path);

    const std::unique_ptr<Ui::DlgIptcClass> ui;
    IptcDateGroup *createdDate = nullptr, *releasedDate = nullptr;
    QMap<int, IptcEditBase *> editors;
    IptcFields fileFields; // of the photo
    IptcFields fields;     // what the editors were last given
    QSet<int> touched;     // of the fields that are no IptcEditBase
    IptcLibrary library;
    QString defaultCountryCode;
};
