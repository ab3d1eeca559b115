// options.cpp: holds the one options record.
#include "common/options.h"

namespace kdx {

namespace {
OptionsRecord record;
}

OptionsRecord* const Options = &record;

void SetFactoryDefaults() { record = OptionsRecord(); }

}  // namespace kdx
