// D3DCompile: HLSL to SPIR-V, through glslang.
#include <glslang/Public/ResourceLimits.h>
#include <glslang/Public/ShaderLang.h>
#include <glslang/SPIRV/GlslangToSpv.h>

#include <cctype>
#include <map>
#include <optional>
#include <string_view>
#include <vector>

#include "bindings.h"
#include "object.h"
#include "spirv.h"

namespace direct3d11::native {

// Case doesn't matter. COLOR1 gives 3 and TEXCOORD3 gives 7; POSITION and NORMAL ignore the index.
// Input layouts and both shader stages meet through these numbers, so a change here has to hold
// for all of them.
int semantic_location(std::string name, unsigned index) {
  for (char& letter : name) letter = static_cast<char>(std::toupper(static_cast<unsigned char>(letter)));
  if (name == "POSITION") return 0;
  if (name == "NORMAL") return 1;
  if (name == "COLOR") return static_cast<int>(2 + index);
  if (name == "TEXCOORD") return static_cast<int>(4 + index);
  return -1;
}

namespace {

using Code = std::vector<std::uint32_t>;

class Blob final : public Object<ID3DBlob> {
 public:
  // Copies the bytes, so the blob outlives the vector or string it was made from.
  explicit Blob(std::span<const std::byte> bytes) : bytes_(bytes.begin(), bytes.end()) {}
  void* GetBufferPointer() override { return bytes_.data(); }
  SIZE_T GetBufferSize() override { return bytes_.size(); }

 private:
  std::vector<std::byte> bytes_;
};

// SPIR-V packs a string into words and ends it with a zero byte, which is where the copy stops.
std::string text_in(spirv::Words words) { return reinterpret_cast<const char*>(words.data()); }

int location_of(const std::string& semantic) {
  // "TEXCOORD12" splits at 8 into the name and 12. Without digits the rest is empty and atoi gives
  // index 0.
  const std::size_t digits = semantic.find_last_not_of("0123456789") + 1;
  return semantic_location(semantic.substr(0, digits), static_cast<unsigned>(std::atoi(semantic.c_str() + digits)));
}

// Makes the stages meet by semantic, sorts the resources into their sets, and gives fmod the dividend's sign.
Code fit(const Code& code, std::uint32_t resource_set) {
  // A first pass collects these by id, because in SPIR-V the decorations come before the
  // variables, and a location may come before its semantic.
  std::map<std::uint32_t, std::uint32_t> bindings, storages;
  std::map<std::uint32_t, int> locations;
  spirv::for_each_instruction(code, [&](std::uint32_t op, spirv::Words w) {
    if (op == spirv::op_decorate && w[2] == spirv::binding) bindings[w[1]] = w[3];
    if (op == spirv::op_variable) storages[w[2]] = w[3];
    if (op == spirv::op_decorate_string && w[2] == spirv::semantic)
      locations[w[1]] = location_of(text_in(w.subspan(3)));
  });
  // The header can stay as it is, bound of ids included, since the second pass adds no ids.
  Code fitted(code.begin(), code.begin() + spirv::header_words);
  spirv::for_each_instruction(code, [&](std::uint32_t op, spirv::Words w) {
    // The semantics have done their work in `locations`. They go together with the extension that
    // allows them, so the driver need not support it.
    if (op == spirv::op_decorate_string || op == spirv::op_member_decorate_string) return;
    if (op == spirv::op_extension && text_in(w.subspan(1)) == "SPV_GOOGLE_hlsl_functionality1") return;
    fitted.insert(fitted.end(), w.begin(), w.end());
    // Taken after the insert, which may move the vector. The tests below read the original words
    // and only the copy is changed.
    const auto copy = std::span(fitted).last(w.size());
    // The upper half of the first word is the instruction's length and stays; both operations take
    // the same operands. For -5 and 3 the remainder is -2, where the modulo would be 1.
    if (op == spirv::op_modulo) copy[0] = (w[0] & 0xffff0000) | spirv::op_remainder;
    if (op != spirv::op_decorate) return;
    if (w[2] == spirv::location && locations.contains(w[1]) && locations[w[1]] >= 0)
      copy[3] = static_cast<std::uint32_t>(locations[w[1]]);
    // Bindings 0 to 7 are constant buffers and go to the set shared by the stages; from 8 on they
    // go to the stage's own set.
    if (w[2] == spirv::descriptor_set) copy[3] = bindings[w[1]] < first_texture_binding ? constant_set : resource_set;
    // Textures and structured buffers share the t registers in HLSL, but a Vulkan binding has a
    // single descriptor type. A structured buffer at t3 arrives as 11 and moves to 67, while a
    // texture at t3 stays at 11.
    if (w[2] == spirv::binding && w[3] >= first_texture_binding && storages[w[1]] != spirv::opaque_storage)
      copy[3] = w[3] - first_texture_binding + first_structured_binding;
  });
  return fitted;
}

// Empty on failure. The log is filled either way, as warnings can come with code that compiles.
std::optional<Code> compile(std::string_view text, const char* name, const std::string& definitions, const char* entry,
                            EShLanguage stage, std::string& log) {
  // Sets glslang up once for the process, at the first compilation.
  [[maybe_unused]] static const bool ready = glslang::InitializeProcess();
  glslang::TShader shader(stage);
  const char* source = text.data();
  const int length = static_cast<int>(text.size());
  // Goes by the length, so the text needs no terminator. glslang keeps the pointers, so these
  // locals must last until the parse.
  shader.setStringsWithLengthsAndNames(&source, &length, &name, 1);
  shader.setPreamble(definitions.c_str());
  shader.setSourceEntryPoint(entry);
  // Whatever the entry point is called in the text, the SPIR-V calls it main.
  shader.setEntryPoint("main");
  shader.setEnvInput(glslang::EShSourceHlsl, stage, glslang::EShClientVulkan, 100);
  shader.setEnvClient(glslang::EShClientVulkan, glslang::EShTargetVulkan_1_1);
  shader.setEnvTarget(glslang::EShTargetSpv, glslang::EShTargetSpv_1_3);
  shader.setEnvTargetHlslFunctionality1();  // keeps the semantics for `fit`
  shader.setHlslIoMapping(true);
  shader.setNoStorageFormat(true);  // else a writable texture of float4 demands 32-bit floats
  shader.setNanMinMaxClamp(true);   // min, max and clamp treat NaN as Direct3D does
  // Both stages share the constant set, so the pixel stage's b0 to b3 become 4 to 7 and the other
  // stages' stay 0 to 3. Below, t0 becomes 8, s0 40 and u0 56.
  shader.setShiftBinding(glslang::EResUbo, stage == EShLangFragment ? constant_slots : 0);
  shader.setShiftBinding(glslang::EResTexture, first_texture_binding);
  shader.setShiftBinding(glslang::EResSampler, first_sampler_binding);
  shader.setShiftBinding(glslang::EResUav, first_output_binding);

  const auto rules = EShMessages(EShMsgReadHlsl | EShMsgSpvRules | EShMsgVulkanRules);
  const bool parsed = shader.parse(GetDefaultResources(), 100, false, rules);
  log = shader.getInfoLog();
  if (!parsed) return std::nullopt;
  // Declared after the shader so that it is destroyed first, as glslang demands of a linked
  // program.
  glslang::TProgram program;
  program.addShader(&shader);
  // mapIO applies the binding shifts set above, and needs a linked program.
  const bool linked = program.link(rules) && program.mapIO();
  log += program.getInfoLog();
  // A missing entry point is only a warning to glslang.
  if (!linked || log.find("Entry point not found") != log.npos) return std::nullopt;

  Code code;
  glslang::SpvOptions options;
  options.disableOptimizer = true;  // the driver does that better
  glslang::GlslangToSpv(*program.getIntermediate(stage), code, &options);
  return fit(code, stage == EShLangFragment ? pixel_stage_set : first_stage_set);
}

// Only the prefix counts: "ps_4_0" and "ps_5_0" compile alike. Any other kind of stage is refused
// as a bad argument.
EShLanguage stage_of(std::string_view profile) {
  if (profile.starts_with("vs_")) return EShLangVertex;
  if (profile.starts_with("ps_")) return EShLangFragment;
  expect_argument(profile.starts_with("cs_"));
  return EShLangCompute;
}

}  // namespace
}  // namespace direct3d11::native

// Compiles one entry point and hands out SPIR-V words in `code`. The include handler and both flag
// arguments have no effect.
HRESULT D3DCompile(LPCVOID text, SIZE_T size, LPCSTR name, const D3D_SHADER_MACRO* macros, ID3DInclude*, LPCSTR entry,
                   LPCSTR profile, UINT, UINT, ID3DBlob** code, ID3DBlob** errors) {
  using namespace direct3d11::native;
  return result_of([&] {
    expect_argument(text && entry && profile && code);
    *code = nullptr;
    if (errors) *errors = nullptr;
    std::string definitions, log;
    // The list ends at the entry without a name. A macro A with definition 1 becomes the line
    // "#define A 1" ahead of the text.
    for (; macros && macros->Name; ++macros)
      definitions += std::string("#define ") + macros->Name + " " + macros->Definition + "\n";
    const auto words =
        compile({static_cast<const char*>(text), size}, name ? name : "", definitions, entry, stage_of(profile), log);
    // Comes before the failure is thrown, so the caller gets the messages along with E_FAIL;
    // warnings arrive here on success too. The extra byte is the terminating zero, which lets the
    // blob be read as a C string.
    if (errors && !log.empty()) *errors = new Blob(std::as_bytes(std::span(log.c_str(), log.size() + 1)));
    if (!words) throw Failure{E_FAIL};
    *code = new Blob(std::as_bytes(std::span(*words)));
  });
}
