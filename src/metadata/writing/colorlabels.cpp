/*
 * Translates a label number, an index into options.colorLabels with 0 for none, to and from three
 * forms: the text in xmp.Label, digiKam's number and darktable's list. colorLabelOf() and
 * setColorLabel() work on a photo's whole metadata, the others on the packet of a single sidecar.
 * When read, a text that isn't empty wins over the rest, even if it is unknown. The helpers at the
 * top do all conversions of numbers, so that both kinds of functions agree.
 */
#include "metadata/writing/colorlabels.h"

#include "core/metadataupdateoptions.h"
#include "metadata/xmp/xmpmetadata.h"
#include "metadata/xmp/xmpsupport.h"

#include <algorithm>

// What digiKam calls our labels. It writes no text for orange, grey, black and white.
static constexpr int digikamNumbers[] = { 0, 1, 3, 4, 5, 6, 2, 7, 8, 9 };
// From this index on, digiKam's number is the only sign of the label that it writes; darktable's
// list reaches only up to label 5.
static constexpr int firstWithoutText = 6;
static constexpr int lastOfDarktable = 5;

static int labelOfText(const QString &text, const MetadataUpdateOptions &options)
{
    // A list that the user has ended with a comma has an empty text, too.
    for (int label = 1; !text.isEmpty() && label < options.colorLabels.size(); ++label) {
        if (options.colorLabels[label].readValues.contains(text))
            return label;
    }
    return 0;
}

static QString digikamNumber(int label)
{
    // Label 2 gives "3" and label 6 gives "2"; a label outside the table counts as none.
    return QString::number(label >= 0 && label < int(std::size(digikamNumbers)) ? digikamNumbers[label] : 0);
}

// darktable counts from 0.
static int labelOfList(const QStringList &numbers)
{
    // A missing or empty first item means no label, while "0" is label 1 and "2" is label 3.
    // Further items are ignored.
    return numbers.value(0).isEmpty() ? 0 : numbers.first().toInt() + 1;
}

int colorLabelOf(const XmpMetadata &xmp, const MetadataUpdateOptions &options)
{
    if (const QString text = xmp.value("xmp.Label"); !text.isEmpty())
        return labelOfText(text, options);
    // The search starts at index 6, so only 2, 7, 8 and 9 are found: 2 gives label 6. A missing
    // number reads as 0, isn't found and leaves the decision to darktable's list.
    const int *number = std::find(
        digikamNumbers + firstWithoutText, std::end(digikamNumbers), xmp.value("digiKam.ColorLabel").toInt());
    const int label
        = number != std::end(digikamNumbers) ? int(number - digikamNumbers) : labelOfList(xmp.values("dt.colorlabels"));
    // The user's list of labels may be shorter than the tables here.
    return label < 0 || label >= options.colorLabels.size() ? 0 : label;
}

static bool isOfDigikam(const XmpMetadata &xmp)
{
    const auto properties = xmp.properties();
    return std::any_of(properties.begin(), properties.end(),
        [](const auto &property) { return property.first.startsWith(QLatin1String("digiKam:")); });
}

void setColorLabel(XmpMetadata &xmp, int label, const MetadataUpdateOptions &options)
{
    // Must be asked before the lines below change what colorLabelOf() reads.
    const bool isRemoved = !label && colorLabelOf(xmp, options);
    // A text that already means this label stays, even if it is another of its readValues than the
    // one that we would write.
    if (labelOfText(xmp.value("xmp.Label"), options) != label)
        xmp.setLabel(options.colorLabels.value(label).writeValue);
    xmp.setValue("dt.colorlabels", QString());
    // digiKam sees no other sign of labels without a text, and another computer's catalog none of a label that has
    // gone.
    const bool needsNumber = label >= firstWithoutText && label < int(std::size(digikamNumbers));
    // A number that is there is brought into line, whatever the label. A removed label writes "0"
    // even where no number was.
    if (!xmp.value("digiKam.ColorLabel").isEmpty() || (needsNumber && isOfDigikam(xmp)) || isRemoved)
        xmp.setValue("digiKam.ColorLabel", digikamNumber(label));
}

static bool isOfDarktable(const platform::XmpPacket &sidecar)
{
    return sidecar.property(xmp::darktable, "xmp_version").has_value();
}

bool believeDarktable(platform::XmpPacket &sidecar, const MetadataUpdateOptions &options)
{
    const int label = labelOfList(xmp::items(sidecar, xmp::darktable, "colorlabels"));
    if (label < 1 || label > lastOfDarktable || !isOfDarktable(sidecar))
        return false;
    const auto text = sidecar.property(xmp::basic, "Label"), number = sidecar.property(xmp::digikam, "ColorLabel");
    const bool isOtherText
        = text && !text->value.isEmpty() && labelOfText(QString::fromUtf8(text->value), options) != label;
    // A missing number is no contradiction and isn't added. For label 3 anything but "4" is one.
    const bool isOtherNumber = number && number->value != digikamNumber(label).toUtf8();
    if (isOtherText)
        sidecar.setProperty(xmp::basic, "Label", options.colorLabels.value(label).writeValue.toUtf8());
    if (isOtherNumber)
        sidecar.setProperty(xmp::digikam, "ColorLabel", digikamNumber(label).toUtf8());
    return isOtherText || isOtherNumber;
}

static int labelOf(const platform::XmpPacket &packet, const MetadataUpdateOptions &options)
{
    const auto text = packet.property(xmp::basic, "Label");
    // An unknown text gives 0 and doesn't fall back to the list, so two sidecars with different
    // unknown texts count as the same colour.
    return text && !text->value.isEmpty() ? labelOfText(QString::fromUtf8(text->value), options)
                                          : labelOfList(xmp::items(packet, xmp::darktable, "colorlabels"));
}

bool isSameColour(
    const platform::XmpPacket &sidecar, const platform::XmpPacket &other, const MetadataUpdateOptions &options)
{
    return labelOf(sidecar, options) == labelOf(other, options);
}

void nameColour(platform::XmpPacket &sidecar, const MetadataUpdateOptions &options)
{
    // Taken before the list is removed: where no text exists, the list is the only source of the
    // label.
    const QString name = options.colorLabels.value(labelOf(sidecar, options)).writeValue;
    if (isOfDarktable(sidecar) || name.isEmpty() || sidecar.property(xmp::basic, "Label"))
        return;
    sidecar.removeProperty(xmp::darktable, "colorlabels");
    sidecar.setProperty(xmp::basic, "Label", name.toUtf8());
}

void tellDarktable(platform::XmpPacket &sidecar, int label, bool hadText, const MetadataUpdateOptions &options)
{
    if (!isOfDarktable(sidecar))
        return;
    const bool isKnown = label >= 1 && label <= lastOfDarktable;
    // Labels from 6 on count as 0 here, so a list left from an earlier colour goes and the text
    // alone names the new one.
    if (labelOfList(xmp::items(sidecar, xmp::darktable, "colorlabels")) != (isKnown ? label : 0)) {
        sidecar.removeProperty(xmp::darktable, "colorlabels");
        if (isKnown) {
            // The array has to exist before an item can be appended. Label 3 is stored as "2".
            sidecar.setProperty(xmp::darktable, "colorlabels", {}, platform::xmpArray | platform::xmpOrdered);
            sidecar.appendArrayItem(xmp::darktable, "colorlabels", QByteArray::number(label - 1));
        }
    }
    const auto text = sidecar.property(xmp::basic, "Label");
    // A text in the user's own words stays.
    if (isKnown && !hadText && text && text->value == options.colorLabels.value(label).writeValue.toUtf8())
        sidecar.removeProperty(xmp::basic, "Label");
}
