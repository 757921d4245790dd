// What travels with a picture, on its way into a file of some format. The format's row in the library says what there
// is room for; here, what finds none takes another form first: IPTC texts go into XMP, long XMP is split, long EXIF
// data lose their largest entries. Savers and Loss::of() both ask here, so what isn't named arrives. Any thread.
#pragma once

struct ZOV_BITMAP;

// Changes the picture's metadata, and answers what is lost all the same: a Loss::Flag each.
unsigned fitTexts(ZOV_BITMAP *picture, int format);
