/*
 * Decides stars and label separately by masking each out of the packed number, so one can change
 * while the other stays. The shared value tells on which side a change was made.
 */
#include "catalog/filemarks.h"

static constexpr int parts[] = { 0xFF, 0xFF00 }; // stars, label

static bool isUsersOwn(FileMarks::Occasion occasion, int inRow, int shared)
{
    return occasion != FileMarks::ReadOverOwn && inRow != shared && (occasion != FileMarks::ReadOnRequest || inRow);
}

int FileMarks::mergedInto(int inRow, int shared) const
{
    int merged = 0;
    for (const int part : parts) {
        const int ours = inRow & part, common = shared & part, theirs = marks & part;
        const bool isForgotten = doubtful & part && !common;
        const bool fileCounts = imported & part && (theirs || occasion == WrittenForOther);
        // Adding nothing clears this part: the row held just what was shared, and the file has
        // lost it.
        if (removed & imported & part && ours == common)
            continue;
        // On a plain Read, row 3, shared 3 and file 5 give 5; with shared 2, the user's 3 stays.
        merged |= fileCounts && (isForgotten || !isUsersOwn(occasion, ours, common)) ? theirs : ours;
    }
    return merged;
}

int sharedMarksOf(int inRow, int inFile, int sharedBefore)
{
    int shared = 0;
    for (const int part : parts)
        shared |= (inRow & part) == (inFile & part) ? inRow & part : sharedBefore & part;
    return shared;
}

int joinedMarks(int inRow, int inOther, int sharedByOther)
{
    int joined = 0;
    for (const int part : parts) {
        const int ours = inRow & part, theirs = inOther & part;
        joined |= theirs && (!ours || ours == (sharedByOther & part)) ? theirs : ours;
    }
    return joined;
}

bool belongsInFile(int inRow, int shared, int inFile)
{
    if (inRow == inFile)
        return false;
    // An empty mark in the row clears the file's only while that is still the shared one.
    return inRow ? inRow != shared || inFile == 0 : inFile == shared;
}
