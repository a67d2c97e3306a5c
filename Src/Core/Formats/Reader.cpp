#include "Core/Formats/Reader.h"

#include "Base/Paths.h"
#include "Core/Formats/Text/Reader.h"

namespace Lumra {

using enum TProjectFileVersion;
using enum TProjectFileType;

TProjectFileFormat GetProjectVersion(StringView extension) {
  if (extension == u".kwp8") return {kw8, dsl, false};
  if (extension == u".kwz8") return {kw8, dsl, true};
  if (extension == u".kwx8") return {kw8, xml, false};
  if (extension == u".kwp") return {kw1, lmxml, false};
  if (extension == u".kwz") return {kw1, lmxml, true};
  const char16_t digit = extension.size() > 4 ? extension[4] : u'0';
  if (digit < u'2' || digit > u'7') return {pfInvalid, lmxml, false};
  return {TProjectFileVersion(int(kw1) + digit - u'1'), lmxml, extension[3] == u'z'};
}

namespace {

using TLoadProc = Ref<ISerializable> (*)(TStream&);

class TProjectReader : public TWeakReferencedObject, public virtual IProjectReader {
 public:
  TProjectReader(TProjectFileVersion version, TLoadProc load) : FVersion(version), FLoad(load) {}

  TProjectFileVersion GetProjectVersion() const override { return FVersion; }
  Ref<IKWProject> LoadFromFile(StringView fileName) override {
    TFileStream stream(fileName, TFileMode::Read);
    return LoadFromStream(stream);
  }
  Ref<IKWProject> LoadFromStream(TStream& stream) override {
    return Supports<IKWProject>(FLoad(stream));
  }

 private:
  const TProjectFileVersion FVersion;
  const TLoadProc FLoad;
};

}  // namespace

Ref<IProjectReader> TProjectReaderFactory::CreateReader(StringView fileName) {
  // Files of other types cannot be read yet, nor zipped ones.
  static const std::map<TProjectFileType, TLoadProc> loadProcs = {
      {dsl, &TDSLProjectReader::LoadFromStream}};
  const auto [version, type, isZipped] = GetProjectVersion(LowerCase(ExtractFileExt(fileName)));
  const auto load = loadProcs.find(type);
  if (version == pfInvalid || isZipped || load == loadProcs.end()) {
    throw Exception(u"Invalid project file format");
  }
  return New<TProjectReader>(version, load->second);
}

}  // namespace Lumra
