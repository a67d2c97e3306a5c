#include "Core/Formats/Writer.h"

#include "Base/Paths.h"
#include "Core/Formats/Text/Writer.h"

namespace Lumra {

namespace {

class TTextProjectWriter : public TWeakReferencedObject, public virtual IProjectWriter {
 public:
  void WriteToFile(IKWProject& project, StringView fileName, TEncoding encoding) override {
    TDSLWriter().WriteToFile(*Supports<ISerializable>(&project), fileName, encoding);
  }
  void WriteToStream(IKWProject& project, TStream& stream, TEncoding encoding) override {
    TDSLWriter().WriteToStream(*Supports<ISerializable>(&project), stream, encoding);
  }
};

}  // namespace

Ref<IProjectWriter> TProjectWriterFactory::CreateWriter(StringView fileName) {
  const String extension = LowerCase(ExtractFileExt(fileName));
  // These have formats of their own, which cannot be written yet.
  for (const StringView other : {u".kwx8", u".kwz8", u".lmxml"}) {
    if (extension == other) throw Exception(u"Invalid project file format");
  }
  return New<TTextProjectWriter>();
}

}  // namespace Lumra
