// Definitions: everything that reads the game's text files into tables.
#pragma once

#include "data/data-layout.h"
#include "data/definitions/categories.h"
#include "data/definitions/files.h"
#include "data/definitions/locale.h"
#include "data/definitions/sides.h"
#include "data/definitions/sounds.h"
#include "data/definitions/units.h"
#include "data/definitions/weapons.h"
