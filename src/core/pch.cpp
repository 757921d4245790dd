// Gives the precompiled header a source file to be built with.
