// Moves the settings, the catalog and the user's files when other places are chosen for them.
#pragma once

#include <functional>

class QString;
struct StoreLocations;

// Which catalog goes on when there is one in the new place already. The other file is kept.
enum class CatalogChoice { UseTheOneThere, BringTheOpenOne, ChangeNothing };
using CatalogQuestion = std::function<CatalogChoice(const QString &thereFolder, const QString &openFolder)>;

// GUI thread; the caller saves the settings afterwards. False when a database could not be copied,
// or another instance has the catalog open; the folders are then as before. Without a question, the catalog that is
// there is used.
bool changeLocations(
    const StoreLocations &places, const CatalogQuestion &question = {}, bool *isOpenElsewhere = nullptr);
