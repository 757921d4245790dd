#include "views/files/descriptioncarrier.h"

#include "core/pathparts.h"
#include "disk/sidefiles/sidefile.h"
#include "platform/entrynames.h"

#include <QFileInfo>

DescriptionCarrier::Description DescriptionCarrier::read(const QString &path)
{
    const QString text = reader.description(path);
    return { text, reader.utf8, QFileInfo(path).isDir(), false };
}

void DescriptionCarrier::pickUp(const QString &source)
{
    pickedUp.insert(source, read(source));
}

void DescriptionCarrier::keepThoseIn(const QString &folder)
{
    // Also that a file has none: the other folder may describe another one of its name.
    for (const QString &name : platform::entryNames(folder))
        kept.insert(folder + '/' + name, read(folder + '/' + name));
}

void DescriptionCarrier::arrived(const QString &source, const QString &target, bool moved, bool wasAnother)
{
    // A file is replaced, while a folder that was merged into is still the same.
    if (const auto present = kept.find(target); present != kept.end() && !present->isFolder) {
        present->isReplaced = true;
        if (wasAnother)
            present->text.clear();
    }
    if (!pickedUp.contains(source))
        return;
    const Description description = pickedUp.value(source);
    if (!description.text.isEmpty() || (wasAnother && !description.isFolder))
        deliveries.append({ source, target, description, moved });
}

bool DescriptionCarrier::finish()
{
    DescriptionFile file;
    for (auto entry = kept.cbegin(); entry != kept.cend(); ++entry) {
        const QString text = file.description(entry.key());
        const bool isNew = entry->isReplaced && !text.isEmpty()
            && kept.value(folderOfPath(entry.key()) + descriptionFileName).isReplaced;
        if (text != entry->text && !isNew)
            file.setDescription(entry.key(), entry->text, entry->utf8);
    }
    for (const Delivery &delivery : qAsConst(deliveries))
        file.setDescription(delivery.target, delivery.description.text, delivery.description.utf8);

    // A description leaves its old folder only when it is safe in the new one.
    const bool delivered = file.save();
    for (const Delivery &delivery : qAsConst(deliveries)) {
        if (delivered && delivery.moved && !delivery.description.text.isEmpty())
            file.removeEntry(delivery.source);
    }
    pickedUp.clear();
    kept.clear();
    deliveries.clear();
    return delivered;
}
