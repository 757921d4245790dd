// The command line of zt behind the name of the command.
#pragma once

#include <string>
#include <vector>

struct Arguments {
    // False, after saying why, for an unknown option or a bad value.
    bool parse(int count, char **texts);

    std::vector<const char *> words;
    int image = 0;
    int fitWidth = 0;
    int fitHeight = 0;
    unsigned flags = 0;
    int repeat = 1;
    const char *format = nullptr;
    std::vector<std::pair<std::string, long>> fields;
};

bool parseNumber(const char *text, double *number);
