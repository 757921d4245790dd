/*
 * Turns the texts of the "Addresses" settings group into URLs and keys. They are looked up at each
 * call, so a changed setting counts at once.
 */
#include "core/product.h"

static QString setting(const char *key)
{
    // Trimmed, so that a value of mere blanks counts as not set.
    return AppSettings::instance()->settings().value(QString("Addresses/") + key).toString().trimmed();
}

QUrl product::address(Address which)
{
    // Indexed by Address: the order must be that of the enum, and a new address needs its key at
    // the same place.
    static const char *const keys[] = { "website", "forum", "support", "bugReports", "wiki", "donation", "bugTracker",
        "email", "bluesky", "facebook", "updateServer", "reportServer", "addonServer", "imgurServer",
        "imageShackServer", "glowFotoServer", "twitPicServer", "twitgooServer", "photoServer" };
    const QString text = setting(keys[which]);
    if (text.isEmpty())
        return {};
    if (which == Email)
        return QUrl(text.startsWith("mailto:") ? text : "mailto:" + text);
    return QUrl(text.contains("://") ? text : "https://" + text);
}

bool product::hasImageHost()
{
    const Address hosts[] = { ImgurServer, ImageShackServer, GlowFotoServer, TwitPicServer, PhotoServer };
    return std::any_of(std::begin(hosts), std::end(hosts), [](Address host) { return !address(host).isEmpty(); });
}

QString product::pageKey()
{
    return setting("pageKey");
}

QString product::serverKey(const char *name)
{
    return setting(name);
}
