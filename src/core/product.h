// Who the program is, and where its maker is found. The addresses are settings of the group
// "Addresses" and begin empty; what needs an empty one is not offered. GUI thread.
#pragma once

#include "core/appsettings.h"

#include <QUrl>

namespace product {

constexpr char name[] = "Vistoria";
constexpr char maker[] = "Lumora";
constexpr const char *version = AppSettings::programVersion;

enum Address {
    Website,
    Forum,
    Support,
    BugReports,
    Wiki,
    Donation,
    BugTracker,
    Email,
    Bluesky,
    Facebook,
    UpdateServer,
    ReportServer, // takes crash reports
    AddonServer,
    ImgurServer,
    ImageShackServer,
    GlowFotoServer,
    TwitPicServer,
    TwitgooServer,
    PhotoServer
};

// Empty when it is not set. One without a scheme is taken for a web address, Email for "mailto:".
QUrl address(Address which);

// Whether pictures can be uploaded to any of the public ones.
bool hasImageHost();

// What the download page wants to see from this release.
QString pageKey();

// A key that a server gave to this program ("imgurClientId"). It stands among the addresses.
QString serverKey(const char *name);

} // namespace product
