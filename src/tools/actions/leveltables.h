// Levels of a picture's tones, and the tables that they become. Plain values for any thread.
#pragma once

#include <QtGlobal>

struct LevelsChannel {
    int inLow = 0, inHigh = 255; // what becomes outLow and outHigh
    int outLow = 0, outHigh = 255;
    double gamma = 1; // above 1 lightens the tones between them
};

// Three tables of 256 bytes for red, green and blue. `channels` are four: for all colours, and then one for each.
void levelsToLookupTables(uchar *tables, const LevelsChannel *channels);
