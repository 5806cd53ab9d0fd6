// Definitions: everything that reads the game's text files into tables.
#pragma once

#include "data/data-layout.h"
#include "data/defs-categories.h"
#include "data/defs-files.h"
#include "data/defs-locale.h"
#include "data/defs-sides.h"
#include "data/defs-sounds.h"
#include "data/defs-units.h"
#include "data/defs-weapons.h"
