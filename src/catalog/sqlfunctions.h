// What the catalog adds to SQL: regexp, regexp_nocase, regexp2, contains, notcontains, starts, and the
// collation LOCALIZED.
#pragma once

struct sqlite3;

void registerCatalogFunctions(sqlite3 *connection);
