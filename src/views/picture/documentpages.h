// How many pages a file has. Any thread.
#pragma once

class QString;
class ZovFileInfo;

// 1 for a photo, an animation and an icon, whose frames and sizes nobody takes for pages.
int documentPages(const QString &path, const ZovFileInfo &info);
