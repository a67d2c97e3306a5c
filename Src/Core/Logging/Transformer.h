#pragma once

#include "Core/Interfaces/Application.h"

namespace Lumra {

/// Makes a page of an exported log in XML. Of the settings, the format counts as HTML.
void TransformLog(const String& xmlFileName, const TLogExport& settings, const String& startedBy,
                  IStringExpand* expander);

}  // namespace Lumra
