// What the tests of the file list share: a folder of their own and default settings for each case.
#pragma once

#include "core/filetypemanager.h"
#include "core/knownformats.h"
#include "core/mythumbsettings.h"
#include "disk/sidefiles/companionfiles.h"
#include "items/model/itemmodel.h"
#include "items/model/selectionsource.h"
#include "libzov/core/zov.h"
#include "tests/support/imagelibrary.h"
#include "tests/support/testing.h"

#include <QAbstractItemModelTester>
#include <QTemporaryDir>

// Gives a command all that the folder holds. Answers the files that it could not write.
inline QStringList failuresOf(const std::function<void(const SelectionSource &)> &command, const QString &folder)
{
    ItemModel model;
    QStringList failed;
    QObject::connect(&model, &ItemModel::writeFailed, &model, [&](const QStringList &files) { failed += files; });
    model.openFolder(folder);
    QItemSelectionModel all(&model);
    all.select({ model.index(0, 0), model.index(model.rowCount() - 1, 0) }, QItemSelectionModel::Select);
    command(SelectionSource(&all));
    return failed;
}

class ModelTestBase : public QObject {
protected:
    void reset()
    {
        static const bool started = (testing::startImageLibrary(), true);
        Q_UNUSED(started)
        directory = std::make_unique<QTemporaryDir>();
        folder = directory->path() + '/';
        QSettings none(folder + "none.ini", QSettings::IniFormat);
        MyThumbSettings::instance()->view = FileViewSettings();
        MyThumbSettings::instance()->metadataOptions = MetadataUpdateOptions();
        MyThumbSettings::instance()->metadataOptions.load(none);
        CompanionFiles::instance()->readSettings(none);
        FileTypeManager::instance()->readCategories(none);
    }

    // Each file holds its own name; a name that ends with "/" is a folder.
    void make(const QString &names) const
    {
        for (const QString &name : names.split(' '))
            QVERIFY(
                name.endsWith('/') ? QDir().mkpath(folder + name) : testing::writeFile(folder + name, name.toUtf8()));
    }

    void makePicture(const QString &name, int width, int height) const
    {
        QImage image(width, height, QImage::Format_RGB32);
        image.fill(Qt::darkGreen);
        QVERIFY(image.save(folder + name));
    }

    QString onDisk() const
    {
        return QDir(folder).entryList(QDir::AllEntries | QDir::Hidden | QDir::NoDotAndDotDot, QDir::Name).join(' ');
    }

    std::unique_ptr<ItemModel> opened(bool withSubfolders = false) const
    {
        auto model = std::make_unique<ItemModel>();
        new QAbstractItemModelTester(model.get(), QAbstractItemModelTester::FailureReportingMode::Fatal, model.get());
        model->openFolder(folder, withSubfolders);
        return model;
    }

    static QString rows(const ItemModel &model)
    {
        QStringList names;
        for (const ItemData *item : model.visibleItems())
            names.append(item->fileName());
        return names.join(' ');
    }

    static FileViewSettings &view() { return MyThumbSettings::instance()->view; }

    std::unique_ptr<QTemporaryDir> directory;
    QString folder;
};
