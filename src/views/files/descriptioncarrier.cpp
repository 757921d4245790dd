#include "views/files/descriptioncarrier.h"

#include "platform/entrynames.h"

#include <QFileInfo>

DescriptionCarrier::Description DescriptionCarrier::read(const QString &path)
{
    const QString text = reader.description(path);
    return { text, reader.utf8, !text.isEmpty() && QFileInfo(path).isDir() };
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
    const auto present = kept.find(target);
    if (present != kept.end() && wasAnother)
        present->text.clear();
    if (!pickedUp.contains(source) || (present != kept.end() && present->isFolder))
        return;
    const Description description = pickedUp.value(source);
    if (!description.text.isEmpty() || wasAnother)
        deliveries.append({ source, target, description, moved });
}

bool DescriptionCarrier::finish()
{
    DescriptionFile file;
    for (auto entry = kept.cbegin(); entry != kept.cend(); ++entry) {
        if (file.description(entry.key()) != entry->text)
            file.setDescription(entry.key(), entry->text, entry->utf8);
    }
    // What has come with its whole folder is there already.
    for (const Delivery &delivery : qAsConst(deliveries)) {
        if (file.description(delivery.target) != delivery.description.text)
            file.setDescription(delivery.target, delivery.description.text, delivery.description.utf8);
    }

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
