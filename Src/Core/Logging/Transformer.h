#pragma once

#include "Core/Interfaces/Application.h"

namespace Lumra {

/// A log cannot be made a page.
struct ExportIOException : Exception {
  using Exception::Exception;
};

/// Makes a page of an exported log in XML. Of the settings, the format counts as HTML.
void TransformLog(const String& xmlFileName, const TLogExport& settings, const String& startedBy,
                  IStringExpand* expander);

}  // namespace Lumra
