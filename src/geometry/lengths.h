// lengths.h: board lengths for those who compute with them.
#pragma once

#include "common/length.h"
