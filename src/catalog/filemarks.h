// The one judge between a file's stars and label and those of its row. The catalog remembers what both last agreed on:
// if the row has something else by now, the user has set it here. Marks are packed as by packMarks().
#pragma once

struct FileMarks {
    enum Occasion {
        Read,
        ReadOnRequest,  // the user wants the file's; only those that he has given here and nowhere else stay
        ReadOverOwn,    // not even those
        WrittenForOther // a sidecar that the file shares has been changed by us, so a mark may also have been removed
    };

    // What the row has from then on. A silent file changes nothing, unless it was written for another one.
    int mergedInto(int inRow, int shared) const;

    int marks = 0;
    // Marks that were taken away in the file. The user's own marks stay.
    int removed = 0;
    Occasion occasion = Read;
    int imported = 0xFFFF; // without the marks that the user doesn't want from files
    // Marks that are written into files. If a row shares none of them, an early version has forgotten where they came
    // from. Not so beside a new sidecar: a raw file without one could never take marks, and raw developers begin theirs
    // with one star.
    int doubtful = 0;
};

// What row and file have in common.
int sharedMarksOf(int inRow, int inFile, int sharedBefore);

// What a row has from then on when another one has told of the same photo: also those marks that it lacks, and those
// that the user had set there over the file's, where it has nothing but these.
int joinedMarks(int inRow, int inOther, int sharedByOther);

// Whether one mark, or its lack, goes from the row into the file: not over one that another program has set since the
// catalog took the file's, and no mark replaces only one that the catalog has known.
bool belongsInFile(int inRow, int shared, int inFile);
