// Turns a packed device-independent bitmap (header, colour table and rows in one block) into a
// library bitmap, top row first. The record must hold no buffers. Any thread.
#pragma once

#include <QByteArray>

struct ZOV_BITMAP;

// Never with alpha. False for a block that is too short for its header's claims.
bool packedDibToImage(const void *block, size_t size, ZOV_BITMAP *bitmap);

// For a block that another program hands over. A 32-bit picture with the 124-byte header keeps its
// alpha when it has an alpha mask, or without masks when alphaFromV5 says so; never with rgbOnly.
bool dibHandleToImage(const QByteArray &block, ZOV_BITMAP *bitmap, bool rgbOnly, bool alphaFromV5);
