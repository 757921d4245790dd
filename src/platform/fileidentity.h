// What a file has besides its bytes and its dates. Any thread.
#pragma once

namespace platform {

// False where nothing or a link has the name: what takes its place is a file of its own.
bool hasFileIdentity(const char *path);

// Gives the open file the permissions, the owner and the extended attributes (tags, access lists)
// of the file that it is about to replace, as far as this user may.
void inheritFileIdentity(int descriptor, const char *oldPath);

// Only what users and their programs have noted on the file: tags, comments, our mark for hidden files.
void copyUserAttributes(int descriptor, const char *sourcePath);

} // namespace platform
