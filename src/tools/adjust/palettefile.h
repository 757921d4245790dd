// Palettes as other programs store them. Any thread.
#pragma once

#include <QString>

struct BitmapPalette;

enum class PaletteFormat { PaintShopPro, CfStudio, Gimp, Windows };

// Known by their content, raw ones by name and size. False, with nothing changed, for anything else.
bool loadPaletteFile(const QString &path, BitmapPalette &palette);
// All 256 colours.
bool savePaletteFile(const QString &path, const BitmapPalette &palette, PaletteFormat format);
