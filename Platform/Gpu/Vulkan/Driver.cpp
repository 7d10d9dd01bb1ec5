#include "Platform/Gpu/Vulkan/Driver.h"

#include <dlfcn.h>
#include <link.h>
#include <malloc.h>

#include <algorithm>
#include <cstdlib>
#include <cstring>
#include <string>
#include <vector>

#include "Platform/Dispatch/MainQueue.h"
#include "Platform/Dispatch/NotificationCentre.h"
#include "Platform/Gpu/DeviceLoss.h"
#include "Platform/Gpu/Vulkan/Validation.h"

namespace gpu {
namespace {

constexpr char kValidationLayer[] = "VK_LAYER_KHRONOS_validation";

bool contains(const std::vector<VkExtensionProperties>& all, const char* name) {
  return std::any_of(all.begin(), all.end(), [&](const auto& each) { return !std::strcmp(each.extensionName, name); });
}

std::vector<VkExtensionProperties> instanceExtensions() {
  uint32_t count = 0;
  vkEnumerateInstanceExtensionProperties(nullptr, &count, nullptr);
  std::vector<VkExtensionProperties> all(count);
  vkEnumerateInstanceExtensionProperties(nullptr, &count, all.data());
  return all;
}

std::vector<VkExtensionProperties> deviceExtensions(VkPhysicalDevice physical) {
  uint32_t count = 0;
  vkEnumerateDeviceExtensionProperties(physical, nullptr, &count, nullptr);
  std::vector<VkExtensionProperties> all(count);
  vkEnumerateDeviceExtensionProperties(physical, nullptr, &count, all.data());
  return all;
}

bool hasValidationLayer() {
  uint32_t count = 0;
  vkEnumerateInstanceLayerProperties(&count, nullptr);
  std::vector<VkLayerProperties> all(count);
  vkEnumerateInstanceLayerProperties(&count, all.data());
  return std::any_of(all.begin(), all.end(),
                     [](const auto& layer) { return !std::strcmp(layer.layerName, kValidationLayer); });
}

// The features we use, chained so that one structure serves the question and the answer.
struct Features {
  VkPhysicalDeviceRobustness2FeaturesEXT robustness{.sType =
                                                        VK_STRUCTURE_TYPE_PHYSICAL_DEVICE_ROBUSTNESS_2_FEATURES_EXT};
  VkPhysicalDeviceVulkan13Features v13{.sType = VK_STRUCTURE_TYPE_PHYSICAL_DEVICE_VULKAN_1_3_FEATURES,
                                       .pNext = &robustness};
  VkPhysicalDeviceVulkan12Features v12{.sType = VK_STRUCTURE_TYPE_PHYSICAL_DEVICE_VULKAN_1_2_FEATURES, .pNext = &v13};
  VkPhysicalDeviceVulkan11Features v11{.sType = VK_STRUCTURE_TYPE_PHYSICAL_DEVICE_VULKAN_1_1_FEATURES, .pNext = &v12};
  VkPhysicalDeviceFeatures2 all{.sType = VK_STRUCTURE_TYPE_PHYSICAL_DEVICE_FEATURES_2, .pNext = &v11};

  explicit Features(VkPhysicalDevice physical) { vkGetPhysicalDeviceFeatures2(physical, &all); }
  Features() = default;
  Features(const Features&) = delete;
};

int graphicsFamily(VkPhysicalDevice physical) {
  uint32_t count = 0;
  vkGetPhysicalDeviceQueueFamilyProperties(physical, &count, nullptr);
  std::vector<VkQueueFamilyProperties> families(count);
  vkGetPhysicalDeviceQueueFamilyProperties(physical, &count, families.data());
  constexpr VkQueueFlags needed = VK_QUEUE_GRAPHICS_BIT | VK_QUEUE_COMPUTE_BIT;
  for (uint32_t family = 0; family < count; ++family)
    if ((families[family].queueFlags & needed) == needed) return int(family);
  return -1;
}

bool serves(VkPhysicalDevice physical) {
  VkPhysicalDeviceProperties properties;
  vkGetPhysicalDeviceProperties(physical, &properties);
  if (properties.apiVersion < VK_API_VERSION_1_3 || graphicsFamily(physical) < 0) return false;
  if (!contains(deviceExtensions(physical), VK_EXT_ROBUSTNESS_2_EXTENSION_NAME)) return false;
  const Features has(physical);
  return has.v13.dynamicRendering && has.v13.synchronization2 && has.v12.timelineSemaphore &&
         has.robustness.nullDescriptor;
}

bool isSoftware(VkPhysicalDevice physical) {
  VkPhysicalDeviceProperties properties;
  vkGetPhysicalDeviceProperties(physical, &properties);
  return properties.deviceType == VK_PHYSICAL_DEVICE_TYPE_CPU;
}

// All that serve, in the system's order: it knows which card saves power, and what the user chose. A card may still
// refuse to open, say after an update of its driver; then the next one has to do.
std::vector<VkPhysicalDevice> cardsInOrder(VkInstance instance) {
  uint32_t count = 0;
  vkEnumeratePhysicalDevices(instance, &count, nullptr);
  std::vector<VkPhysicalDevice> cards(count);
  vkEnumeratePhysicalDevices(instance, &count, cards.data());
  cards.resize(count);
  std::erase_if(cards, [](VkPhysicalDevice each) { return !serves(each); });
  std::stable_partition(cards.begin(), cards.end(), [](VkPhysicalDevice each) { return !isSoftware(each); });
  return cards;
}

// Many can draw into a window only where the display server shares its memory with them, which one far away cannot.
bool showsIn(VkPhysicalDevice card, VkSurfaceKHR surface) {
  VkBool32 yes = VK_FALSE;
  return contains(deviceExtensions(card), VK_KHR_SWAPCHAIN_EXTENSION_NAME) &&
         vkGetPhysicalDeviceSurfaceSupportKHR(card, uint32_t(graphicsFamily(card)), surface, &yes) == VK_SUCCESS && yes;
}

// A software driver draws in the program's own heap, with fresh memory for each frame. The C library would hand it back
// to the system every time, and a frame of a thousand draws would take twenty times as long.
void keepHeapForSoftwareDriver() {
  mallopt(M_TRIM_THRESHOLD, 128 << 20);
  mallopt(M_TOP_PAD, 16 << 20);
}

// The threads of a driver, and of the compiler in it, may end after its last user: its library outlives them all. Those
// of other cards stay as well, or every wallpaper would wait until they are loaded again.
void keepDriversLoaded() {
  std::vector<std::string> libraries;
  const auto add = [](dl_phdr_info* library, size_t, void* names) {
    static_cast<std::vector<std::string>*>(names)->push_back(library->dlpi_name);
    return 0;
  };
  dl_iterate_phdr(add, &libraries);
  std::erase(libraries, "");  // the program itself
  for (const std::string& name : libraries) {
    void* const library = dlopen(name.c_str(), RTLD_LAZY | RTLD_NOLOAD);
    if (!library) continue;
    if (dlsym(library, "vk_icdGetInstanceProcAddr")) dlopen(name.c_str(), RTLD_LAZY | RTLD_NOLOAD | RTLD_NODELETE);
    dlclose(library);
  }
}

}  // namespace

std::unique_ptr<Driver> Driver::open(const MakeSurface& makeSurface) {
  auto driver = std::make_unique<Driver>();
  if (!driver->openInstance()) return nullptr;
  std::vector<VkPhysicalDevice> cards = cardsInOrder(driver->instance);
  if (makeSurface) {
    const auto surface = reinterpret_cast<VkSurfaceKHR>(makeSurface(driver->instance));
    if (!surface) return nullptr;
    std::erase_if(cards, [&](VkPhysicalDevice each) { return !showsIn(each, surface); });
    vkDestroySurfaceKHR(driver->instance, surface, nullptr);
  }
  for (const VkPhysicalDevice card : cards)
    if (driver->openDevice(card)) return driver;
  return nullptr;
}

bool Driver::openInstance() {
  const auto available = instanceExtensions();
  std::vector<const char*> extensions;
  // A window may come later, made by whatever toolkit the program uses.
  for (const char* name :
       {"VK_KHR_surface", "VK_KHR_xcb_surface", "VK_KHR_xlib_surface", VK_EXT_DEBUG_UTILS_EXTENSION_NAME})
    if (contains(available, name)) extensions.push_back(name);
  // Without a session of that kind, some drivers complain on the terminal.
  if (std::getenv("WAYLAND_DISPLAY") && contains(available, "VK_KHR_wayland_surface"))
    extensions.push_back("VK_KHR_wayland_surface");
  const bool tools = contains(available, VK_EXT_DEBUG_UTILS_EXTENSION_NAME);

  const bool validated = validationWanted() && hasValidationLayer() && tools;
  if (validationWanted() && !validated) reportValidation("the Vulkan validation layer is not installed");
  const auto messenger = validationMessenger();
  const VkValidationFeatureEnableEXT synchronisation = VK_VALIDATION_FEATURE_ENABLE_SYNCHRONIZATION_VALIDATION_EXT;
  const VkValidationFeaturesEXT checks{.sType = VK_STRUCTURE_TYPE_VALIDATION_FEATURES_EXT,
                                       .pNext = &messenger,
                                       .enabledValidationFeatureCount = 1,
                                       .pEnabledValidationFeatures = &synchronisation};
  const char* layer = kValidationLayer;

  const VkApplicationInfo application{.sType = VK_STRUCTURE_TYPE_APPLICATION_INFO,
                                      .pApplicationName = "Zorvane",
                                      .pEngineName = "Zorvane",
                                      .apiVersion = VK_API_VERSION_1_3};
  const VkInstanceCreateInfo info{.sType = VK_STRUCTURE_TYPE_INSTANCE_CREATE_INFO,
                                  .pNext = validated ? &checks : nullptr,
                                  .pApplicationInfo = &application,
                                  .enabledLayerCount = validated ? 1u : 0u,
                                  .ppEnabledLayerNames = &layer,
                                  .enabledExtensionCount = uint32_t(extensions.size()),
                                  .ppEnabledExtensionNames = extensions.data()};
  if (vkCreateInstance(&info, nullptr, &instance) != VK_SUCCESS) return false;
  keepDriversLoaded();

  const auto load = [&]<class Function>(Function& function, const char* name) {
    if (tools) function = reinterpret_cast<Function>(vkGetInstanceProcAddr(instance, name));
  };
  load(setName_, "vkSetDebugUtilsObjectNameEXT");
  load(beginLabel_, "vkCmdBeginDebugUtilsLabelEXT");
  load(endLabel_, "vkCmdEndDebugUtilsLabelEXT");
  load(insertLabel_, "vkCmdInsertDebugUtilsLabelEXT");
  if (validated) {
    PFN_vkCreateDebugUtilsMessengerEXT create{};
    load(create, "vkCreateDebugUtilsMessengerEXT");
    create(instance, &messenger, nullptr, &messenger_);
  }
  return true;
}

bool Driver::openDevice(VkPhysicalDevice card) {
  physical = card;
  family = uint32_t(graphicsFamily(physical));

  ids = {.sType = VK_STRUCTURE_TYPE_PHYSICAL_DEVICE_ID_PROPERTIES};
  VkPhysicalDeviceProperties2 asked{.sType = VK_STRUCTURE_TYPE_PHYSICAL_DEVICE_PROPERTIES_2, .pNext = &ids};
  vkGetPhysicalDeviceProperties2(physical, &asked);
  properties = asked.properties;
  if (properties.deviceType == VK_PHYSICAL_DEVICE_TYPE_CPU) keepHeapForSoftwareDriver();
  vkGetPhysicalDeviceMemoryProperties(physical, &memory);

  const Features has(physical);
  const VkPhysicalDeviceFeatures& plain = has.all.features;
  compressedBlocks = plain.textureCompressionBC;
  // Software drivers take long over it, and blur even what is seen straight on.
  anisotropy = plain.samplerAnisotropy && properties.deviceType != VK_PHYSICAL_DEVICE_TYPE_CPU;

  Features use;
  use.all.features = {.robustBufferAccess = VK_TRUE,
                      .imageCubeArray = plain.imageCubeArray,
                      .sampleRateShading = plain.sampleRateShading,
                      .depthBiasClamp = plain.depthBiasClamp,
                      .samplerAnisotropy = plain.samplerAnisotropy,
                      .textureCompressionBC = plain.textureCompressionBC,
                      .shaderStorageImageWriteWithoutFormat = plain.shaderStorageImageWriteWithoutFormat,
                      .shaderClipDistance = plain.shaderClipDistance};
  use.v11.shaderDrawParameters = has.v11.shaderDrawParameters;
  use.v12.timelineSemaphore = VK_TRUE;
  use.v13.shaderDemoteToHelperInvocation = VK_TRUE;
  use.v13.shaderTerminateInvocation = VK_TRUE;
  use.v13.synchronization2 = VK_TRUE;
  use.v13.dynamicRendering = VK_TRUE;
  use.v13.maintenance4 = VK_TRUE;
  use.robustness.nullDescriptor = VK_TRUE;

  std::vector<const char*> extensions{VK_EXT_ROBUSTNESS_2_EXTENSION_NAME};
  windows = contains(deviceExtensions(physical), VK_KHR_SWAPCHAIN_EXTENSION_NAME) &&
            contains(instanceExtensions(), VK_KHR_SURFACE_EXTENSION_NAME);
  if (windows) extensions.push_back(VK_KHR_SWAPCHAIN_EXTENSION_NAME);

  const float priority = 1;
  const VkDeviceQueueCreateInfo queues{.sType = VK_STRUCTURE_TYPE_DEVICE_QUEUE_CREATE_INFO,
                                       .queueFamilyIndex = family,
                                       .queueCount = 1,
                                       .pQueuePriorities = &priority};
  const VkDeviceCreateInfo info{.sType = VK_STRUCTURE_TYPE_DEVICE_CREATE_INFO,
                                .pNext = &use.all,
                                .queueCreateInfoCount = 1,
                                .pQueueCreateInfos = &queues,
                                .enabledExtensionCount = uint32_t(extensions.size()),
                                .ppEnabledExtensionNames = extensions.data()};
  if (vkCreateDevice(physical, &info, nullptr, &device) != VK_SUCCESS) return false;
  vkGetDeviceQueue(device, family, 0, &queue);
  return true;
}

Driver::~Driver() {
  if (device) vkDestroyDevice(device, nullptr);
  if (messenger_) {
    const auto destroy = reinterpret_cast<PFN_vkDestroyDebugUtilsMessengerEXT>(
        vkGetInstanceProcAddr(instance, "vkDestroyDebugUtilsMessengerEXT"));
    destroy(instance, messenger_, nullptr);
  }
  if (instance) vkDestroyInstance(instance, nullptr);
}

VkFormatFeatureFlags Driver::features(VkFormat format) const {
  VkFormatProperties found;
  vkGetPhysicalDeviceFormatProperties(physical, format, &found);
  return found.optimalTilingFeatures;
}

VkResult Driver::heard(VkResult result) const {
  if (result == VK_ERROR_DEVICE_LOST && !lost_.exchange(true))
    dispatch::mainQueue().post([] { dispatch::notificationCentre().post(kDeviceLost); });
  return result;
}

void Driver::name(VkObjectType type, uint64_t handle, std::string_view text) const {
  if (!setName_) return;
  const std::string terminated(text);
  const VkDebugUtilsObjectNameInfoEXT info{.sType = VK_STRUCTURE_TYPE_DEBUG_UTILS_OBJECT_NAME_INFO_EXT,
                                           .objectType = type,
                                           .objectHandle = handle,
                                           .pObjectName = terminated.c_str()};
  setName_(device, &info);
}

static VkDebugUtilsLabelEXT label(const std::string& text) {
  return {.sType = VK_STRUCTURE_TYPE_DEBUG_UTILS_LABEL_EXT, .pLabelName = text.c_str()};
}

void Driver::beginGroup(VkCommandBuffer commands, std::string_view text) const {
  if (!beginLabel_) return;
  const std::string terminated(text);
  const auto info = label(terminated);
  beginLabel_(commands, &info);
}

void Driver::endGroup(VkCommandBuffer commands) const {
  if (endLabel_) endLabel_(commands);
}

void Driver::mark(VkCommandBuffer commands, std::string_view text) const {
  if (!insertLabel_) return;
  const std::string terminated(text);
  const auto info = label(terminated);
  insertLabel_(commands, &info);
}

}  // namespace gpu
