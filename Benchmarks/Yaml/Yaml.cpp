#include "Lumra/Yaml/Yaml.h"

#include <benchmark/benchmark.h>
#include <jansson.h>
#include <yaml.h>

namespace Lumra {
namespace {

// What a package manager or a service would write.
const std::string& JSONText() {
  static const std::string text = [] {
    std::string all = "[";
    for (int i = 0; i < 40'000; ++i) {
      const std::string n = std::to_string(i);
      all +=
          (i ? ",\n" : "\n") + std::string("  {\n    \"id\": ") + n +
          ",\n    \"name\": \"package-" + n + "\",\n    \"version\": \"1." + n +
          ".0\",\n    \"resolved\": \"https://example.com/p/" + n + ".tgz\",\n    \"size\": " + n +
          "." + n +
          ",\n    \"dev\": true,\n    \"license\": null,\n    \"engines\": {\"node\": \">=14\"},\n"
          "    \"tags\": [\"a\\nb\", \"build\", \"caf\u00E9\"]\n  }";
    }
    return all + "\n]\n";
  }();
  return text;
}

const std::string& YAMLText() {
  static const std::string text = [] {
    std::string all = "services:\n";
    for (int i = 0; i < 40'000; ++i) {
      const std::string n = std::to_string(i);
      all += "  service-" + n + ":\n    image: registry.example.com/service:1." + n +
             "\n    replicas: " + n +
             "\n    ports:\n      - 80:80\n      - \"443:443\"\n    environment:\n"
             "      LOG_LEVEL: info  # or debug\n      GREETING: 'it''s here'\n"
             "    command: |\n      set -e\n      exec service --port 80\n";
    }
    return all;
  }();
  return text;
}

template <class F> void MeasureReading(benchmark::State& state, const std::string& text, F read) {
  read(text);  // the first run also pays for the memory, which the system gives slowly
  for (auto _ : state) read(text);
  state.SetBytesProcessed(int64_t(state.iterations() * text.size()));
}

Ref<IYAMLDocument> Load(const std::string& text, bool isJSON) {
  const auto options = TYAML::CreateParserOptions();
  options->SetJSONMode(isJSON);
  TMemoryStream stream(text);
  return TYAML::LoadFromStream(stream, options);
}

void JSON_Read(benchmark::State& state) {
  MeasureReading(state, JSONText(), [](const std::string& text) { Load(text, true); });
}
BENCHMARK(JSON_Read)->Unit(benchmark::kMillisecond);

void JSON_Read_Jansson(benchmark::State& state) {
  MeasureReading(state, JSONText(), [](const std::string& text) {
    json_decref(json_loads(text.c_str(), 0, nullptr));
  });
}
BENCHMARK(JSON_Read_Jansson)->Unit(benchmark::kMillisecond);

void JSON_Write(benchmark::State& state) {
  const auto document = Load(JSONText(), true);
  for (auto _ : state) {
    TMemoryStream stream;
    TYAML::WriteToJSONStream(document, stream);
  }
  state.SetBytesProcessed(int64_t(state.iterations() * JSONText().size()));
}
BENCHMARK(JSON_Write)->Unit(benchmark::kMillisecond);

void JSON_Write_Jansson(benchmark::State& state) {
  json_t* const document = json_loads(JSONText().c_str(), 0, nullptr);
  for (auto _ : state) free(json_dumps(document, JSON_INDENT(2)));
  json_decref(document);
  state.SetBytesProcessed(int64_t(state.iterations() * JSONText().size()));
}
BENCHMARK(JSON_Write_Jansson)->Unit(benchmark::kMillisecond);

void YAML_Read(benchmark::State& state) {
  MeasureReading(state, YAMLText(), [](const std::string& text) { Load(text, false); });
}
BENCHMARK(YAML_Read)->Unit(benchmark::kMillisecond);

yaml_document_t LoadWithLibYAML(const std::string& text) {
  yaml_parser_t parser;
  yaml_parser_initialize(&parser);
  yaml_parser_set_input_string(&parser, reinterpret_cast<const unsigned char*>(text.data()),
                               text.size());
  yaml_document_t document;
  yaml_parser_load(&parser, &document);
  yaml_parser_delete(&parser);
  return document;
}

void YAML_Read_LibYAML(benchmark::State& state) {
  MeasureReading(state, YAMLText(), [](const std::string& text) {
    yaml_document_t document = LoadWithLibYAML(text);
    yaml_document_delete(&document);
  });
}
BENCHMARK(YAML_Read_LibYAML)->Unit(benchmark::kMillisecond);

void YAML_Write(benchmark::State& state) {
  const auto document = Load(YAMLText(), false);
  for (auto _ : state) {
    TMemoryStream stream;
    TYAML::WriteToStream(document, stream);
  }
  state.SetBytesProcessed(int64_t(state.iterations() * YAMLText().size()));
}
BENCHMARK(YAML_Write)->Unit(benchmark::kMillisecond);

void YAML_Write_LibYAML(benchmark::State& state) {
  const auto append = [](void* text, unsigned char* bytes, size_t size) {
    static_cast<std::string*>(text)->append(reinterpret_cast<char*>(bytes), size);
    return 1;
  };
  for (auto _ : state) {
    state.PauseTiming();  // it writes a document only once
    yaml_document_t document = LoadWithLibYAML(YAMLText());
    state.ResumeTiming();
    std::string text;
    yaml_emitter_t emitter;
    yaml_emitter_initialize(&emitter);
    yaml_emitter_set_output(&emitter, append, &text);
    yaml_emitter_dump(&emitter, &document);
    yaml_emitter_delete(&emitter);
  }
  state.SetBytesProcessed(int64_t(state.iterations() * YAMLText().size()));
}
BENCHMARK(YAML_Write_LibYAML)->Unit(benchmark::kMillisecond);

}  // namespace
}  // namespace Lumra
